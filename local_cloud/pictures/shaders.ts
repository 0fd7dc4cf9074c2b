/** Maximum number of limbs of an animal. */
export const maxLimbs = 80
/**
 * Sizes two uniform arrays: lightPass gets this many bodies, and lensPass twice as many eyes, so 8
 * animals may have 16 glowing eyes. The number is written into the GLSL text when the module
 * loads. The loops in those shaders run up to the uniforms animals and eyeCount and don't compare
 * them with the array sizes, so whoever sets them must stay within 8 and 16. The same holds for
 * limbs and maxLimbs in animalPass, where met has room for each limb once.
 */
const maxAnimals = 8

/**
 * Stretches corners from 0 to 1 over the clip space from -1 to 1: corner 0 becomes -1, 0.5 becomes
 * 0 and 1 becomes 1. The three fragment shaders below read uv, which has its origin at the bottom
 * left, while lens.y measures the horizon from the top; hence their uv.y - 1.0 + lens.y. They hand
 * on depth in an alpha channel as 1 - log(depth) / log(100), so 1 m is stored as 1, 10 m as 0.5
 * and 100 m as 0. Change that formula in all of them together. The version line must stay directly
 * behind the opening backtick, because GLSL allows nothing before it.
 */
export const wholeFrame = `#version 300 es
in vec2 corner;
out vec2 uv;
void main() { uv = corner; gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0); }`

/**
 * Shared GLSL functions, inserted into the fragment shaders after their precision statement,
 * because floats have no default precision there. It must not get a version line of its own. hash
 * turns a position into a repeatable pseudorandom number from 0 to 1, so a pattern stays where it
 * is as long as its input does. cloud blends the hashes at the eight corners of the unit cell
 * around p. The curve f * f * (3 - 2 * f) flattens the blend at the cell borders, where creases
 * would show otherwise: 0.25 becomes about 0.156, and 0.5 stays 0.5. Callers scale p to choose the
 * grain, and subtract 0.5 where they need a change in both directions.
 */
const hash = `
float hash(vec3 p) { p = fract(p * vec3(0.1031, 0.1030, 0.0973)); p += dot(p, p.yxz + 33.33); return fract((p.x + p.y) * p.z); }
float cloud(vec3 p) {
  vec3 i = floor(p), f = fract(p); f = f * f * (3.0 - 2.0 * f);
  return mix(mix(mix(hash(i), hash(i + vec3(1,0,0)), f.x), mix(hash(i + vec3(0,1,0)), hash(i + vec3(1,1,0)), f.x), f.y),
    mix(mix(hash(i + vec3(0,0,1)), hash(i + vec3(1,0,1)), f.x), mix(hash(i + vec3(0,1,1)), hash(i + vec3(1,1,1)), f.x), f.y), f.z);
}`

/** Renders an animal by ray marching. Outputs its color, and its surface normal with the depth. */
export const animalPass = `#version 300 es
precision highp float;
in vec2 uv;
layout(location = 0) out vec4 coat;
layout(location = 1) out vec4 surface;
uniform vec4 fromRadius[${maxLimbs}];
uniform vec4 toRadius[${maxLimbs}];
uniform vec4 tint[${maxLimbs}];
uniform vec2 form[${maxLimbs}];
uniform vec4 round[${maxLimbs}]; // a ball around each limb and its blending
uniform int limbs;
uniform vec3 place;
uniform float heading;
uniform vec4 lens; // focal length, horizon, eye height, width / height
uniform vec4 ball; // middle and reach of the animal
uniform float shag;
uniform float spotted; // a fawn's height, or 0
${hash}
float limb(int i, vec3 p) {
  vec3 squash = vec3(1.0, 1.0, form[i].y);
  vec3 q = (p - fromRadius[i].xyz) * squash;
  vec3 v = (toRadius[i].xyz - fromRadius[i].xyz) * squash;
  float h = clamp(dot(q, v) / max(dot(v, v), 1e-6), 0.0, 1.0);
  return length(q - v * h) - mix(fromRadius[i].w, toRadius[i].w, h);
}
// The limbs near the ray. Each step of the ray checks only these, which is much faster.
int met[${maxLimbs}];
int meetings = 0;
float body(vec3 p) {
  float d = 9.0;
  for (int m = 0; m < meetings; m++) {
    int i = met[m];
    float k = form[i].x;
    float e = limb(i, p);
    float h = max(k - abs(d - e), 0.0) / k;
    d = min(d, e) - h * h * k * 0.25;
  }
  return d;
}
vec3 intoAnimal(vec3 v) {
  float c = cos(heading), s = sin(heading);
  return vec3(c * v.x - s * v.z, v.y, s * v.x + c * v.z);
}
void main() {
  vec3 ray = normalize(vec3((uv.x - 0.5) * lens.w / lens.x, (uv.y - 1.0 + lens.y) / lens.x, 1.0));
  vec3 eye = intoAnimal(vec3(0.0, lens.z, 0.0) - place);
  vec3 dir = intoAnimal(ray);
  dir /= sqrt(dot(dir, dir));
  vec3 toBall = ball.xyz - eye;
  if (length(toBall - dir * dot(toBall, dir)) > ball.w) discard;
  float t = 1e3;
  float end = 0.0;
  for (int i = 0; i < limbs; i++) {
    vec3 v = round[i].xyz - eye;
    float a = dot(v, dir);
    // Subtracting squared lengths would be less exact: distant eyes and noses would disappear.
    vec3 off = v - dir * a;
    float inside = round[i].w * round[i].w - dot(off, off);
    if (inside < 0.0) continue;
    float h = sqrt(inside);
    t = min(t, a - h);
    end = max(end, a + h);
    met[meetings++] = i;
  }
  if (meetings == 0) discard;
  float pixel = 0.0007;
  bool hit = false;
  for (int step_ = 0; step_ < 90; step_++) {
    float d = body(eye + dir * t);
    if (d < pixel * t) { hit = true; break; }
    t += d * 0.72;
    if (t > end) break;
  }
  if (!hit) discard;
  vec3 p = eye + dir * t;
  vec2 e = vec2(0.004, -0.004);
  vec3 n = normalize(e.xyy * body(p + e.xyy) + e.yyx * body(p + e.yyx) + e.yxy * body(p + e.yxy) + e.xxx * body(p + e.xxx));
  vec3 sum = vec3(0.0);
  float weights = 0.0;
  for (int m = 0; m < meetings; m++) {
    int i = met[m];
    float w = exp(-clamp(limb(i, p) * 150.0, -12.0, 40.0));
    sum += tint[i].rgb * w;
    weights += w;
  }
  vec3 hair = p * vec3(55.0, 130.0, 130.0);
  float fur = cloud(hair) * 0.6 + cloud(hair * 2.1) * 0.4;
  float patches = cloud(p * 7.0);
  vec3 color = sum / weights * (1.0 + (fur - 0.5) * 0.58 * shag + (patches - 0.5) * 0.2);
  if (spotted > 0.0) {
    vec2 grid = p.xy / (spotted * 0.088);
    vec2 cell = floor(grid);
    vec2 off = fract(grid) - 0.3 - 0.4 * vec2(hash(vec3(cell, 1.0)), hash(vec3(cell, 2.0)));
    float flank = smoothstep(0.7, 0.76, p.y / spotted) * smoothstep(0.36, 0.3, p.x / spotted);
    color = mix(color, vec3(0.9, 0.86, 0.78), 0.85 * flank * smoothstep(0.24, 0.15, length(off)));
  }
  n = normalize(n + shag * (vec3(cloud(hair + 7.0), cloud(hair + 31.0), cloud(hair + 57.0)) - 0.5));
  float c = cos(heading), s = sin(heading);
  n = vec3(c * n.x + s * n.z, n.y, -s * n.x + c * n.z);
  float depth = t * ray.z;
  coat = vec4(color, 1.0);
  surface = vec4(n * 0.5 + 0.5, 1.0 - log(depth) / log(100.0));
  gl_FragDepth = depth / 100.0;
}`

/** Adds the animals to the landscape, and the light of the sun, the twilight or the camera's infrared flash. */
export const lightPass = `#version 300 es
precision highp float;
in vec2 uv;
out vec4 lit;
uniform sampler2D land;
uniform sampler2D relief; // red: depth, green: how much the wind moves it, blue: bare ground
uniform sampler2D coat;
uniform sampler2D surface;
uniform int light; // 0 day, 1 twilight, 2 infrared, 3 infrared given color
uniform vec4 lens;
uniform vec3 sun;
uniform vec3 sunColor;
uniform vec3 shade;
uniform vec3 haze;
uniform float hazeDensity;
uniform float dapple;
uniform float flash;
uniform float seed;
uniform float time;
uniform vec4 bodies[${maxAnimals}]; // x, z, heading, half length
uniform int animals;
${hash}
float farness(float v) { return exp((1.0 - v) * log(100.0)); }
void main() {
  float sway = texture(relief, uv).g;
  vec2 wind = vec2(sin(time * 2.1 + uv.x * 23.0 + uv.y * 9.0) + 0.6 * sin(time * 3.7 + uv.x * 61.0), 0.0) * sway * 0.0028 * step(0.001, time);
  vec2 at = uv + wind;
  vec3 c = texture(land, at).rgb;
  vec3 shape = texture(relief, at).rgb;
  float below = lens.y - 1.0 + at.y;
  float z = shape.b > 0.5 ? lens.x * lens.z / max(-below, 0.008) : farness(shape.r);
  float isWater = step(abs(shape.b - 0.251), 0.006);
  vec3 n = vec3(0.0);
  vec4 fur = texture(coat, uv);
  vec4 form = texture(surface, uv);
  float furZ = farness(form.a);
  float isAnimal = fur.a > 0.5 && furZ < z + 0.25 ? 1.0 : 0.0;
  if (isAnimal > 0.5) { c = fur.rgb; z = furZ; isWater = 0.0; n = normalize(form.xyz * 2.0 - 1.0); }
  vec3 ray = vec3((uv.x - 0.5) * lens.w / lens.x, (uv.y - 1.0 + lens.y) / lens.x, 1.0);
  vec3 p = vec3(0.0, lens.z, 0.0) + ray * z;
  float sky = smoothstep(85.0, 97.0, z);

  float under = 1.0;
  if (isAnimal + isWater < 0.5) {
    float rough = cloud(p * vec3(24.0, 7.0, 24.0)) * 0.6 + cloud(p * vec3(70.0, 30.0, 70.0)) * 0.4;
    c *= mix(1.0, 0.8 + 0.4 * rough, (1.0 - sky) * (shape.b > 0.5 ? 0.35 : 1.0));
    if (shape.g > 0.02) c *= mix(0.52, 1.12, smoothstep(0.0, 0.26, p.y));
  }
  if (isAnimal < 0.5 && p.y < 0.5) {
    for (int i = 0; i < animals; i++) {
      vec2 v = p.xz - bodies[i].xy;
      vec2 f = vec2(cos(bodies[i].z), -sin(bodies[i].z));
      vec2 q = vec2(dot(v, f), dot(v, vec2(-f.y, f.x)));
      q.x = max(abs(q.x) - bodies[i].w * 0.75, 0.0);
      under *= 1.0 - 0.5 * exp(-(q.x * q.x + q.y * q.y * 1.5) / (0.01 + bodies[i].w * bodies[i].w * 0.16));
    }
  }
  vec3 view = -normalize(ray);
  if (light < 2) {
    float spots = cloud(vec3(p.x * 0.9 + p.y * 0.7, p.z * 0.45, seed)) * 0.6 + cloud(vec3(p.x * 2.6 + p.y * 1.9, p.z * 1.2, seed + 5.0)) * 0.4;
    float sunny = mix(1.0, smoothstep(0.44, 0.62, spots), dapple * smoothstep(45.0, 18.0, z)) * (1.0 - sky);
    vec3 lamp = shade + sunColor * sunny;
    if (isWater > 0.5) lamp = shade + sunColor * 0.3;
    if (isAnimal > 0.5) {
      sunny = mix(1.0, sunny, 0.45);
      float up = 0.7 + 0.3 * n.y;
      lamp = shade * up * 1.12 + sunColor * sunny * max(dot(n, sun), 0.0) * 1.5 + shade * 0.1 * max(dot(n, view), 0.0);
      lamp *= mix(0.72, 1.0, smoothstep(0.0, 0.5, p.y));
    }
    c *= mix(lamp * under, vec3(1.0), sky);
    c = mix(c, haze, clamp((1.0 - exp(-max(z - 4.0, 0.0) * hazeDensity)) * (isAnimal > 0.5 ? 0.8 : 1.0), 0.0, 1.0) * mix(1.0, 0.75, sky));
  } else {
    float gray = dot(c, vec3(0.42, 0.5, 0.08));
    // Water reflects the flash away from the camera.
    float bounce = isAnimal > 0.5 ? 0.1 + 0.95 * pow(max(dot(n, view), 0.0), 1.1) : mix(0.95, 0.12, isWater);
    vec2 off = (uv - vec2(0.5, 0.46)) * vec2(1.0, 0.85);
    float cone = exp(-dot(off, off) * 4.2);
    float reach = min(pow(5.5 / (z + 1.2), 1.5), 1.05) * flash * cone * bounce;
    vec3 tone = light == 2 ? vec3(pow(gray, 0.8) * 1.25 + 0.03) : mix(vec3(gray), c, 1.25) * vec3(1.2, 1.17, 1.0) + 0.02;
    c = tone * reach * under * (1.0 - sky);
    c = 1.0 - exp(-c * 1.75);
    c += light == 2 ? vec3(0.028) : vec3(0.02, 0.03, 0.05);
  }
  lit = vec4(c, 1.0 - log(z) / log(100.0));
}`

/** Adds the effects of lens and sensor: blur, glowing eyes, vignette, contrast and grain. */
export const lensPass = `#version 300 es
precision highp float;
in vec2 uv;
out vec4 seen;
uniform sampler2D lit;
uniform vec2 pixel;
uniform int light;
uniform float seed;
uniform float grain;
uniform float contrast;
uniform float saturation;
uniform vec3 balance;
uniform float aspect;
uniform vec4 eyes[${maxAnimals * 2}]; // place, size, strength
uniform int eyeCount;
${hash}
void main() {
  vec4 middle = texture(lit, uv);
  float z = exp((1.0 - middle.a) * log(100.0));
  float blur = 0.72 + 2.6 * smoothstep(3.2, 1.3, z) + 0.75 * smoothstep(14.0, 50.0, z);
  vec3 sum = middle.rgb;
  float weights = 1.0;
  for (int i = 0; i < 12; i++) {
    float a = float(i) * 2.39996;
    float r = sqrt((float(i) + 0.5) / 12.0) * 1.7 * blur;
    vec4 tap = texture(lit, uv + vec2(cos(a), sin(a)) * r * pixel);
    float w = abs(tap.a - middle.a) < 0.12 || tap.a < middle.a ? 1.0 : 0.6;
    sum += tap.rgb * w;
    weights += w;
  }
  vec3 c = sum / weights;
  vec2 off = uv - 0.5;
  c *= 1.0 - dot(off, off) * (light == 2 ? 0.9 : 0.42);
  for (int i = 0; i < eyeCount; i++) {
    vec2 v = (uv - eyes[i].xy) * vec2(aspect, 1.0);
    float d = dot(v, v) / (eyes[i].z * eyes[i].z);
    c += eyes[i].w * (exp(-d * 1.1) * 1.3 + 0.2 * exp(-d * 0.08)) * vec3(1.0, 1.0, light == 3 ? 0.75 : 1.0);
  }
  c *= balance;
  float gray = dot(c, vec3(0.3, 0.59, 0.11));
  c = mix(vec3(gray), c, saturation);
  c = clamp(c, 0.0, 1.0);
  c = mix(c, c * c * (3.0 - 2.0 * c), contrast);
  vec2 dot_ = floor(uv / pixel);
  float speck = hash(vec3(dot_, seed)) + hash(vec3(floor(dot_ / 2.0), seed + 3.0)) - 1.0;
  c += speck * grain * (1.2 - gray * 0.7);
  seen = vec4(c, 1.0);
}`
