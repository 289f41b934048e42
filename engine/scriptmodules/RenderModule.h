#pragma once

namespace kivo::python {

// Creates the modules render and dyntex. Scripts set the functions that run in every frame as attributes of render:
// render.logic, render.render and others.
void CreateRenderModule();

} // namespace kivo::python
