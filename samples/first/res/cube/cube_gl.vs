uniform float seconds;
uniform float aspect;

in vec3 position POSITION;
in vec3 normal NORMAL;
in vec2 texcoord0 TEXCOORD0;

out vec3 direction; // away from the surface
out vec2 uv;

const float distance = 5.0; // of the eye
const float near = 1.0;
const float far = 10.0;
const float zoom = 2.0;

mat3 TurnY(float angle)
{
    return mat3(cos(angle), 0, -sin(angle), 0, 1, 0, sin(angle), 0, cos(angle));
}

mat3 TurnX(float angle)
{
    return mat3(1, 0, 0, 0, cos(angle), sin(angle), 0, -sin(angle), cos(angle));
}

void main()
{
    mat3 turn = TurnX(0.5) * TurnY(seconds * 0.8);
    vec3 seen = turn * position - vec3(0, 0, distance);
    gl_Position = vec4(seen.x * zoom / aspect, seen.y * zoom,
                       (seen.z * (near + far) + 2.0 * near * far) / (near - far), -seen.z);
    direction = turn * normal;
    uv = texcoord0;
}
