#include "engine/gl/DriverProbes.h"

#include "engine/gl/GLLog.h"
#include "engine/gl/MobileDevices.h"

#include <cstring>
#include <string>

namespace kivo::gl {

namespace {

class Shader {
public:
    Shader(GLenum stage, const char *version, const std::string &text) : name_(glCreateShader(stage)) {
        const char *sources[] = {version, text.c_str()};
        glShaderSource(name_, 2, sources, nullptr);
        glCompileShader(name_);
        GLint compiled = GL_FALSE;
        glGetShaderiv(name_, GL_COMPILE_STATUS, &compiled);
        if (!compiled) Delete();
    }
    ~Shader() { Delete(); }
    Shader(const Shader &) = delete;
    Shader &operator=(const Shader &) = delete;

    GLuint GetName() const { return name_; } // 0 if compilation failed

private:
    void Delete() {
        if (name_) glDeleteShader(name_);
        name_ = 0;
    }
    GLuint name_;
};

// Links the two shaders and calls `ask` with the program. Does nothing if a shader does not compile.
template <class Ask>
void AskProgram(const Dialect &dialect, const std::string &vertexText, const std::string &fragmentText, Ask ask) {
    Shader vertex(GL_VERTEX_SHADER, dialect.version, vertexText);
    if (!vertex.GetName()) return;
    Shader fragment(GL_FRAGMENT_SHADER, dialect.version, fragmentText);
    if (!fragment.GetName()) return;
    GLuint program = glCreateProgram();
    glAttachShader(program, vertex.GetName());
    glAttachShader(program, fragment.GetName());
    glLinkProgram(program);
    ask(program);
    glDeleteProgram(program);
}

// Detects drivers that report an array size of 4, although element 4 of the array is used.
bool HidesArraySize(const Dialect &dialect) {
    const std::string array = "uniform mediump vec4 Array[20];\n";
    GLint size = -1;
    AskProgram(dialect,
               array + dialect.vertexInput + " mediump vec4 Position;\n" + dialect.vertexOutput +
                   " mediump vec4 Out;\nvoid main() { gl_Position = Array[1] + Position; Out = Array[4]; }\n",
               array + dialect.fragmentInput + " mediump vec4 Out;\n" + dialect.colorDeclaration + "void main() { " +
                   dialect.color + " = Out + Array[3]; }\n",
               [&](GLuint program) {
                   char name[256];
                   GLenum type = 0;
                   glGetActiveUniform(program, 0, sizeof name, nullptr, &size, &type, name);
               });
    return size == 4;
}

bool MissesAnAttribute(const Dialect &dialect) {
    const std::string input = dialect.vertexInput;
    GLint count = 0;
    AskProgram(dialect,
               input + " vec4 position;\n" + input + " vec4 diffuse;\n" + dialect.vertexOutput +
                   " mediump vec4 v_color;\nvoid main() { gl_Position = position; v_color = diffuse; }\n",
               std::string(dialect.fragmentInput) + " mediump vec4 v_color;\n" + dialect.colorDeclaration +
                   "void main() { " + dialect.color + " = v_color; }\n",
               [&](GLuint program) { glGetProgramiv(program, GL_ACTIVE_ATTRIBUTES, &count); });
    return count == 1; // it has two
}

} // namespace

const Dialect *GetDialect(GLInterface kind, bool isNewer) {
    static constexpr Dialect desktop{"#version 330\n", "in", "out", "in", "out mediump vec4 gFragColor;\n",
                                     "gFragColor"};
    return kind == GLInterface::GL ? &desktop : GetMobileDialect(kind, isNewer);
}

void ProbeDriver(GLInterface kind, GLCaps &caps) {
    if (const Dialect *dialect = GetDialect(kind)) {
        caps.BUG_ActiveUniformArraySize = HidesArraySize(*dialect);
        if (caps.BUG_ActiveUniformArraySize) GLLogWarning("Detect BUG_ActiveUniformArraySize!");
        caps.BUG_ActiveAttributeCount = MissesAnAttribute(*dialect);
        if (caps.BUG_ActiveAttributeCount) GLLogWarning("Detect BUG_ActiveAttributeCount!");
    }
    auto *renderer = reinterpret_cast<const char *>(glGetString(GL_RENDERER));
    const auto isCalled = [renderer](const char *name) { return renderer && std::strstr(renderer, name); };
    caps.BUG_FillWhileDrawing = isCalled("llvmpipe") || isCalled("softpipe");
    caps.BUG_MapUnsynchronizedBit = isCalled("Adreno");
    if (caps.BUG_MapUnsynchronizedBit) GLLogWarning("%s is buggy with GL_MAP_UNSYNCHRONIZED_BIT", renderer);
}

} // namespace kivo::gl
