/*
 * Draws a node as one rectangle of two triangles, coloured by the fragment shader that the node's
 * shading brings along. The constructor turns the shading's values into a uniform group and its
 * pictures into texture sources. Later values are written into that same group, while pictures are
 * followed by subscription until the mesh is destroyed.
 */
import { GlProgram, Mesh, MeshGeometry, Shader, Texture, UniformGroup } from 'pixi.js';
import type { Picture, ShadedNode } from '..';
import { textureOf } from './textures';

const VERTEX = `
in vec2 aPosition;
in vec2 aUV;
out vec2 place;
uniform mat3 uProjectionMatrix;
uniform mat3 uWorldTransformMatrix;
uniform mat3 uTransformMatrix;
void main() {
  place = aUV;
  vec3 position = uProjectionMatrix * uWorldTransformMatrix * uTransformMatrix * vec3(aPosition, 1.0);
  gl_Position = vec4(position.xy, 0.0, 1.0);
}`;

/**
 * Indexed by the number of components: [0.2, 0.4, 0.6] gets 'vec3<f32>'. Arrays longer than four
 * find no type here.
 */
const TYPES = ['', 'f32', 'vec2<f32>', 'vec3<f32>', 'vec4<f32>'] as const;

const toUniform = (value: number | readonly number[]) =>
  typeof value === 'number'
    ? { value, type: 'f32' as const }
    : { value: new Float32Array(value), type: TYPES[value.length] as 'vec2<f32>' };

/** Draws a shaded node. */
export class ShadedMesh extends Mesh<MeshGeometry, Shader> {
  readonly #node: ShadedNode;
  readonly #values: UniformGroup;
  readonly #stopFollowing: (() => void)[];

  constructor(node: ShadedNode) {
    const { shading, contentWidth: width, contentHeight: height } = node;
    const { fragment, pictures } = shading;
    const values = new UniformGroup(
      Object.fromEntries(Object.entries(shading.values).map(([name, value]) => [name, toUniform(value)])),
    );
    const sourceOf = (picture: Picture | null) => (picture ? textureOf(picture) : Texture.EMPTY).source;
    const textures = Object.entries(pictures).map(([name, picture]) => [name, sourceOf(picture)]);
    // For 200 by 100 the corners are (0,0), (200,0), (200,100) and (0,100); `place` runs from 0 to
    // 1 across either side, whatever the size.
    super({
      geometry: new MeshGeometry({
        positions: new Float32Array([0, 0, width, 0, width, height, 0, height]),
        uvs: new Float32Array([0, 0, 1, 0, 1, 1, 0, 1]),
        indices: new Uint32Array([0, 1, 2, 0, 2, 3]),
      }),
      shader: new Shader({
        glProgram: GlProgram.from({ vertex: VERTEX, fragment, name: 'shaded-node' }),
        resources: { ...Object.fromEntries(textures), values },
      }),
    });
    this.#node = node;
    this.#values = values;
    // The texture of a picture that is gone goes too, also while nothing is drawn.
    this.#stopFollowing = Object.entries(pictures).flatMap(([name, picture]) => {
      // Asks for the source anew, since a picture that is destroyed or has another resource loses
      // its former texture; without a usable picture the empty one steps in.
      const follow = () => {
        const { resources } = this.shader as { resources: Record<string, unknown> };
        resources[name] = sourceOf(picture);
      };
      return picture?.subscribe(follow) ?? [];
    });
  }

  /**
   * Names and lengths have to stay as they were at construction, where the uniform types were
   * fixed.
   */
  updateValues(): void {
    const { uniforms } = this.#values as { uniforms: Record<string, unknown> };
    for (const [name, value] of Object.entries(this.#node.shading.values)) uniforms[name] = toUniform(value).value;
    this.#values.update();
  }

  override destroy(): void {
    // Taken first, because the mesh lets go of both when it is destroyed.
    const { geometry, shader } = this;
    this.#stopFollowing.forEach(stop => stop());
    super.destroy();
    geometry.destroy(true);
    // Leaves the program alone: `GlProgram.from` shares it among meshes with the same sources.
    shader?.destroy();
  }
}
