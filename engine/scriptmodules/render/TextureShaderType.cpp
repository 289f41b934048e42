// render.texture_shader.
#include "engine/render/resource/ITextureShader.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/render/Shared.h"

namespace kivo::python::render_module {

namespace {

using Shader = std::unique_ptr<ITextureShader>;
using Edges = std::array<int, 4>; // left, top, right, bottom

void Create(Shader &self) { self = Renderer().CreateTextureShader(); }

void AddStage(ITextureShader &self, uint32_t code, Edges edges) {
    if (!self.AddStage(code, {edges[0], edges[1], edges[2], edges[3]}))
        Raise(PyExc_TypeError, "rect outside texture dimension");
}

void SetTarget(ITextureShader &self, PyObject *texture) {
    if (Instance<Texture>::Check(texture)) self.SetTarget(Instance<Texture>::Of(texture).Get());
}

bool IsTupleOf(PyObject *value, Py_ssize_t size) { return PyTuple_Check(value) && PyTuple_GET_SIZE(value) == size; }

// Always uses the whole source. Its rectangle is only checked.
void SetParam(ITextureShader &self, uint32_t stageIndex, uint32_t paramIndex, PyObject *value, Opt<Ref> rect) {
    const auto stage = int32_t(stageIndex), param = int32_t(paramIndex);
    if (Instance<Texture>::Check(value)) {
        if (rect.value) ReadValue<Edges>(rect.value.Get());
        self.SetTextureParam(stage, param, &ReadValue<ITexture>(value));
    } else if (PyLong_Check(value) || (PyInt_Check(value) && PyInt_AS_LONG(value) > INT32_MAX)) {
        // Scripts expect that a color with the highest bit set is a long, as it is on systems where an int has 32 bits.
        self.SetColorParamU32(stage, param, ReadValue<uint32_t>(value));
    } else if (IsTupleOf(value, 4)) {
        const auto [red, green, blue, alpha] = ReadValue<std::array<float, 4>>(value);
        self.SetColorParam(stage, param, {red, green, blue, alpha});
    } else if (IsTupleOf(value, 3)) {
        const auto [hue, saturation, lightness] = ReadValue<std::array<float, 3>>(value);
        self.SetHSLParam(stage, param, {hue, saturation, lightness});
    } else if (PyFloat_Check(value)) {
        self.SetFloatParam(stage, param, ReadValue<float>(value));
    } else {
        float matrix[16];
        std::memcpy(matrix, &ReadValue<math3d::Matrix>(value, "Param type error!"), sizeof matrix);
        self.SetMatrixParam(stage, param, matrix);
    }
}

void Shade(ITextureShader &self, Opt<Ref> callback, Opt<bool> isThreaded) {
    common::AsyncData *task = nullptr;
    self.Execute(isThreaded ? common::AsyncPriority::Low : common::AsyncPriority::None, &task);
    if (task)
        StartTask(*task, callback.value.Get());
    else
        PyCallback(callback.value.Get(), nullptr).Invoke();
}

constexpr Methods<Shader> kMethods = {
    Method<AddStage>("add_stage",
                     "add_stage(operator, (left, top, right, bottom))\n"
                     "Adds a step that changes a part of the target, in pixels. The operator adds up TSOP_ and "
                     "TSBLEND_ constants. Raises TypeError if the part is not inside the target."),
    Method<&ITextureShader::ClearStages>("clear_stage", "clear_stage()\n"
                                                        "Removes all steps."),
    Method<SetTarget>("set_target", "set_target(texture)\n"
                                    "Sets the texture to paint on. It changes wherever it is shown."),
    Method<SetParam>("set_param",
                     "set_param(stage_idx, param_idx, param, rect = None)\n"
                     "Sets a parameter of a step: a texture that is as large as the part, a color as a long or (r, g, "
                     "b, a), (hue, saturation, lightness), a float, or a matrix. rect has no effect."),
    Method<Shade>("shade", "shade(callback = None, threading = False)\n"
                           "Runs all steps, and then calls callback(), even if a step fails. If threading is True, "
                           "this happens beside the game."),
};

constexpr Constant kConstants[] = {
    {"TSOP_NONE", TSOP_NONE},
    {"TSOP_COPY", TSOP_COPY},
    {"TSOP_COPY_RGB", TSOP_COPY_RGB},
    {"TSOP_LERP_TEX", TSOP_LERP_TEX},
    {"TSOP_ADD_COLOR", TSOP_ADD_COLOR},
    {"TSOP_MUL_COLOR_LERP", TSOP_MUL_COLOR_LERP},
    {"TSOP_CHANGE_HSL_LERP", TSOP_CHANGE_HSL_LERP},
    {"TSOP_MUL_MATRIX_LERP", TSOP_MUL_MATRIX_LERP},
    {"TSOP_CUSTOM", TSOP_CUSTOM},

    {"TSOP_ZERO", TSOP_ZERO},
    {"TSOP_TEXTURE", TSOP_TEXTURE},
    {"TSOP_COLOR", TSOP_COLOR},
    {"TSOP_MUL_COLOR", TSOP_MUL_COLOR},
    {"TSOP_CHANGE_HSL", TSOP_CHANGE_HSL},
    {"TSOP_MUL_MATRIX", TSOP_MUL_MATRIX},

    {"TSBLEND_RGB_NONE", TSBLEND_RGB_NONE},
    {"TSBLEND_RGB_COPY", TSBLEND_RGB_COPY},
    {"TSBLEND_RGB_LERP", TSBLEND_RGB_LERP},
    {"TSBLEND_RGB_ADD", TSBLEND_RGB_ADD},
    {"TSBLEND_RGB_MUL", TSBLEND_RGB_MUL},
    {"TSBLEND_A_NONE", TSBLEND_A_NONE},
    {"TSBLEND_A_COPY", TSBLEND_A_COPY},
    {"TSBLEND_A_MUL", TSBLEND_A_MUL},
    {"TSBLEND_A_MAX", TSBLEND_A_MAX},
};

} // namespace

void AddTextureShaderType(PyObject *module) {
    AddType<Shader>(module, {.name = "render.texture_shader",
                             .doc = "texture_shader()\n"
                                    "Paints on a texture, step by step, for example to color clothes.",
                             .methods = kMethods,
                             .init = Init<Create>,
                             .text = "texture_shader"});
    AddConstants(module, kConstants);
}

} // namespace kivo::python::render_module
