import {
  Box3,
  DirectionalLight,
  GridHelper,
  type Mesh,
  NeutralToneMapping,
  type Object3D,
  Points,
  type PointsMaterial,
  Scene,
  type Texture,
  WebGLRenderer,
} from 'three';
import { displayMaterial } from './display-materials.ts';
import { readEnvironment } from './environment.ts';
import { OrbitCamera } from './orbit-camera.ts';
import { readWhole } from '../../read-whole.ts';
import type { CameraMove, SceneLook, ViewSize } from './viewer-messages.ts';

const TURNS_A_SECOND = 0.06;
const POINT_EDGE = 2;
/** Lights the scene when nothing is to stand behind it. */
const UNSEEN = 'workshop';

/** Draws a scene, whenever there is something new to see. */
export class SceneView {
  readonly renderer: WebGLRenderer;
  private readonly world = new Scene();
  private readonly orbit = new OrbitCamera();
  private readonly grid = new GridHelper(1, 20, 0x6b6f76, 0x44474d);
  private readonly environments = new Map<string, Texture | null>();
  private readonly resources: string;
  private scene: Object3D | undefined;
  private isAutorotating = false;
  private isWaiting = false;
  private lastFrame = 0;

  constructor(canvas: OffscreenCanvas, resources: string) {
    this.renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true });
    this.renderer.toneMapping = NeutralToneMapping;
    this.resources = resources;
    const lamp = new DirectionalLight(0xffffff, 1);
    lamp.position.set(-0.35, 0.75, 0.6);
    this.world.add(lamp, this.grid);
    this.world.backgroundBlurriness = 0.1;
    this.world.environmentIntensity = 0.6;
  }

  resize({ width, height, pixelRatio }: ViewSize): void {
    this.renderer.setPixelRatio(pixelRatio);
    this.renderer.setSize(width, height, false);
    this.orbit.resize(width / Math.max(1, height));
    this.draw();
  }

  setLook({ viewportHdr, displayMode, viewportGrid, viewportAutorotate }: SceneLook): void {
    this.world.environment = this.environment(viewportHdr || UNSEEN);
    this.world.background = viewportHdr ? this.world.environment : null;
    this.world.overrideMaterial = displayMaterial(displayMode);
    this.grid.visible = viewportGrid;
    this.isAutorotating = viewportAutorotate;
    this.draw();
  }

  /** Returns when it can be seen. A scene that comes in place of another is seen from where that was. */
  show(scene: Object3D): void {
    const box = new Box3().setFromObject(scene, true);
    if (!Number.isFinite(box.max.x - box.min.x)) throw new Error('The scene is empty.');
    scene.traverse((item) => {
      if (!(item instanceof Points)) return;
      const material = item.material as PointsMaterial;
      Object.assign(material, { size: POINT_EDGE, sizeAttenuation: false });
    });
    this.scene?.removeFromParent();
    this.world.add(scene);
    this.grid.scale.setScalar(2 * Math.max(box.max.x - box.min.x, box.max.z - box.min.z));
    this.grid.position.y = box.min.y;
    if (!this.scene) this.orbit.frame(box);
    this.scene = scene;
    this.renderer.render(this.world, this.orbit.camera);
    // The card answers when it is done with all that it was given before.
    const context = this.renderer.getContext();
    context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, new Uint8Array(4));
    this.draw();
  }

  countVertices(): number {
    let count = 0;
    this.scene?.traverse((item) => {
      const { geometry } = item as Partial<Mesh>;
      count += geometry?.getAttribute('position')?.count ?? 0;
    });
    return count;
  }

  move(move: CameraMove): void {
    this.orbit.move(move);
    this.draw();
  }

  /** Draws once, however often it is asked before the next frame. */
  readonly draw = (): void => {
    if (this.isWaiting) return;
    this.isWaiting = true;
    requestAnimationFrame((now) => {
      this.isWaiting = false;
      const passed = Math.min(0.1, (now - this.lastFrame) / 1000);
      this.lastFrame = now;
      if (this.isAutorotating) this.orbit.turn(-2 * TURNS_A_SECOND * passed, 0);
      this.renderer.render(this.world, this.orbit.camera);
      if (this.isAutorotating) this.draw();
    });
  };

  /** What lights the scene from all around. */
  private environment(name: string): Texture | null {
    if (!this.environments.has(name)) {
      const content = readWhole(`${this.resources}environments/${name}.bin`);
      this.environments.set(name, content ? readEnvironment(content) : null);
    }
    return this.environments.get(name)!;
  }
}
