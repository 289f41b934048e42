#pragma once

namespace kivo::python {

// Also makes dyntex. Scripts hang what runs in every frame on the module: render.logic, render.render and others.
void CreateRenderModule();

} // namespace kivo::python
