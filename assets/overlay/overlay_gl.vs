in vec3 position POSITION;
in vec2 texcoord0 TEXCOORD0;

out vec2 uv;

void main()
{
    gl_Position = vec4(position, 1);
    uv = texcoord0;
}
