#pragma once

namespace kivo::qel {

void RegisterNetworkModule(); // network
void RegisterTimerModule();   // _timer

} // namespace kivo::qel
