import {
  AmbientLight,
  BoxGeometry,
  CanvasTexture,
  DirectionalLight,
  HemisphereLight,
  LinearToneMapping,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  SRGBColorSpace,
  Vector2,
  WebGLRenderer,
  type Texture,
} from 'three';
import { OrbitControls } from 'three/addons/controls/OrbitControls.js';
import { WorkerTasks } from '@/workers/worker-tasks';
import type { Pixels } from '../maps/pixels';
import type { ReliefMaps } from '../maps/relief-worker';
import { faceSize } from './face-size';
import { createPanorama } from './panorama';

/** Pixels, or the address of a picture. */
export type HeightMap = Pick<ImageData, 'data' | 'width' | 'height'> | string;

const defaultData = { intensity: 4.5 };
const defaultPlaneData = { displacementScale: -0.1, metalness: 1, roughness: 0.699 };
const defaultOtherData = { metalness: 0.94, roughness: 0.865 };
/** With all its lights the face is brighter than white; so much of them shows its depth. */
const EXPOSURE = 0.27;
/** What lies behind the deepest place. */
const BACK = 0.01;

const createReliefWorker = () =>
  new Worker(new URL('../maps/relief-worker.ts', import.meta.url), { type: 'module', name: 'Relief maps' });

const readHeights = async (heightMap: HeightMap): Promise<Pixels> => {
  if (typeof heightMap !== 'string') {
    const { data, width, height } = heightMap;
    return { data: new Uint8ClampedArray(data), width, height };
  }
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = heightMap;
  await picture.decode();
  const { naturalWidth: width, naturalHeight: height } = picture;
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  context.drawImage(picture, 0, 0);
  return { data: new Uint8ClampedArray(context.getImageData(0, 0, width, height).data), width, height };
};

const textureOf = ({ data, width, height }: Pixels): Texture => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')!.putImageData(new ImageData(data, width, height), 0, 0);
  return new CanvasTexture(canvas);
};

/** A block with a picture carved into its front. It draws only when something has changed. */
export class ReliefViewer {
  readonly controlsData = { defaultDistance: 1.5, distance: 1.5, minDistance: 0.3, maxDistance: 7.5 };
  /** Settles when the block stands, and fails when the picture can't be read. */
  readonly ready: Promise<void>;

  private readonly scene = new Scene();
  private readonly camera = new PerspectiveCamera(75, innerWidth / innerHeight, 0.1, 1000);
  private readonly ambientLight = new AmbientLight(0xffffff, defaultData.intensity);
  private readonly planeMaterial = new MeshStandardMaterial({ color: 0xffffff, ...defaultPlaneData });
  private readonly otherMaterial = new MeshStandardMaterial({ color: 0xffffff, ...defaultOtherData });
  private readonly tasks = new WorkerTasks(createReliefWorker);
  private renderer?: WebGLRenderer;
  private controls?: OrbitControls;
  private frame = 0;
  private isDisposed = false;

  constructor(
    private readonly container: HTMLElement,
    heightMap: HeightMap,
    private readonly onControlsChange: (distance: number) => void = () => {},
  ) {
    this.ready = this.build(heightMap);
  }

  set size({ width, height }: { width: number; height: number }) {
    const { renderer, camera } = this;
    const known = renderer?.getSize(new Vector2());
    if (!renderer || !width || !height || (known?.x === width && known.y === height)) return;
    renderer.setPixelRatio(devicePixelRatio);
    renderer.setSize(width, height);
    camera.aspect = width / height;
    camera.updateProjectionMatrix();
    this.draw();
  }

  resetScene(): void {
    this.ambientLight.intensity = defaultData.intensity;
    Object.assign(this.planeMaterial, defaultPlaneData);
    Object.assign(this.otherMaterial, defaultOtherData);
    this.controls?.reset();
  }

  regenerateViewDistance(distance: number): void {
    const { camera, controls } = this;
    if (!controls) return;
    camera.position.sub(controls.target).setLength(distance).add(controls.target);
    controls.update();
  }

  sceneDispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    this.tasks.end();
    cancelAnimationFrame(this.frame);
    this.controls?.dispose();
    this.scene.traverse(node => node instanceof Mesh && (node.geometry as BoxGeometry).dispose());
    for (const material of [this.planeMaterial, this.otherMaterial]) {
      material.displacementMap?.dispose();
      material.normalMap?.dispose();
      material.dispose();
    }
    this.scene.environment?.dispose();
    // A browser keeps few graphics contexts, and forgets the oldest without asking.
    this.renderer?.dispose();
    this.renderer?.forceContextLoss();
    this.renderer?.domElement.remove();
  }

  private async build(heightMap: HeightMap): Promise<void> {
    const heights = await readHeights(heightMap);
    const { width, height } = heights;
    const maps = await this.tasks.ask<ReliefMaps>('makeMaps', heights, [heights.data.buffer]).finally(() => {
      if (!this.isDisposed) this.tasks.end();
    });
    if (!this.isDisposed) this.setUp(width, height, maps);
  }

  private setUp(pictureWidth: number, pictureHeight: number, { displacementMap, normalMap }: ReliefMaps): void {
    const { scene, camera, controlsData, planeMaterial, otherMaterial } = this;
    const first = new DirectionalLight(0xffffff, 1.2);
    first.position.set(-1, 1, 1);
    const second = new DirectionalLight(0xffffff, 1.2);
    second.position.set(1, 1, -100);
    scene.add(this.ambientLight, first, second, new HemisphereLight(0xffffff, 0x000000, 4));
    scene.background = scene.environment = createPanorama();
    scene.backgroundBlurriness = 0.5;
    scene.backgroundIntensity = 1 / EXPOSURE;

    planeMaterial.displacementMap = textureOf(displacementMap);
    planeMaterial.normalMap = textureOf(normalMap);
    const { width, height, columns, rows } = faceSize(pictureWidth, pictureHeight);
    const depth = BACK - defaultPlaneData.displacementScale;
    const face = new Mesh(new PlaneGeometry(width, height, columns, rows), planeMaterial);
    face.position.z = depth / 2;
    const body = new BoxGeometry(width, height, depth);
    // The carved face takes the place of the front.
    body.groups = body.groups.filter(({ materialIndex }) => materialIndex !== 4);
    scene.add(
      face,
      new Mesh(
        body,
        Array.from({ length: 6 }, () => otherMaterial),
      ),
    );

    const renderer = (this.renderer = new WebGLRenderer({ antialias: true }));
    renderer.outputColorSpace = SRGBColorSpace;
    renderer.toneMapping = LinearToneMapping;
    renderer.toneMappingExposure = EXPOSURE;
    this.container.append(renderer.domElement);
    camera.position.set(0, 0, controlsData.defaultDistance);
    const controls = (this.controls = new OrbitControls(camera, renderer.domElement));
    controls.minDistance = controlsData.minDistance;
    controls.maxDistance = controlsData.maxDistance;
    controls.saveState();
    controls.addEventListener('change', () => {
      controlsData.distance = controls.getDistance();
      this.onControlsChange(controlsData.distance);
      this.draw();
    });
    this.size = { width: this.container.clientWidth, height: this.container.clientHeight };
    this.draw();
  }

  private draw(): void {
    cancelAnimationFrame(this.frame);
    this.frame = requestAnimationFrame(() => this.renderer?.render(this.scene, this.camera));
  }
}
