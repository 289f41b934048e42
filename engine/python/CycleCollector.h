#pragma once

namespace kivo::python {

// Python collects cycles on whichever thread makes an object too many, and what ends there may not touch the game.
// While scripts have threads, these may therefore make a hundred times as many as the game has asked for, and the main
// thread collects in every frame. All under the interpreter's lock.

// Scripts go on seeing and setting the game's own numbers. Before any of them runs.
void KeepOwnThresholds();
// When a thread begins, and when one has ended: behind the last one all is as the game has it, also in a long load.
void SpareThreads();
// In every frame, by the interpreter's own rules.
void CollectCycles();

} // namespace kivo::python
