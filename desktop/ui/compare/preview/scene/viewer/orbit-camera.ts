import { type Box3, MathUtils, PerspectiveCamera, Sphere, Spherical, Vector3 } from 'three';
import type { CameraMove } from './viewer-messages.ts';

const FIELD_OF_VIEW = 35;
/** From the front right and a little above, as on the small pictures of scenes. */
const firstView = new Vector3(0.55, 0.42, 1);
/** Away from the poles, where up and down would change places. */
const HIGHEST = 0.02;
const NEAREST = 0.02;
const FARTHEST = 20;

/** A camera that looks at a scene and moves around it. */
export class OrbitCamera {
  readonly camera = new PerspectiveCamera(FIELD_OF_VIEW);
  private readonly scene = new Sphere(new Vector3(), 1);
  private readonly target = new Vector3();
  private readonly place = new Spherical();

  /** Looks at the whole of a scene. */
  frame(box: Box3): void {
    box.getBoundingSphere(this.scene);
    this.reset();
  }

  resize(aspect: number): void {
    this.camera.aspect = aspect;
    this.update();
  }

  move({ turn, shift, zoom, reset }: CameraMove): void {
    if (reset) this.reset();
    if (turn) this.turn(...turn);
    if (shift) this.shift(...shift);
    if (zoom) this.place.radius = MathUtils.clamp(this.place.radius * zoom, this.scene.radius * NEAREST, this.far());
    this.update();
  }

  turn(right: number, down: number): void {
    this.place.theta -= right * Math.PI;
    this.place.phi = MathUtils.clamp(this.place.phi - down * Math.PI, HIGHEST, Math.PI - HIGHEST);
    this.update();
  }

  /** The scene follows the pointer. */
  private shift(right: number, down: number): void {
    const height = 2 * this.place.radius * Math.tan(MathUtils.degToRad(FIELD_OF_VIEW / 2));
    const { matrix } = this.camera;
    this.target.addScaledVector(new Vector3().setFromMatrixColumn(matrix, 0), -right * height);
    this.target.addScaledVector(new Vector3().setFromMatrixColumn(matrix, 1), down * height);
  }

  private reset(): void {
    this.target.copy(this.scene.center);
    this.place.setFromVector3(firstView);
    const narrow = Math.min(1, this.camera.aspect);
    this.place.radius = (this.scene.radius * 1.05) / Math.sin(MathUtils.degToRad(FIELD_OF_VIEW / 2)) / narrow;
    this.update();
  }

  private far = (): number => this.scene.radius * FARTHEST;

  private update(): void {
    const { camera, place, scene } = this;
    camera.position.setFromSpherical(place).add(this.target);
    camera.lookAt(this.target);
    camera.near = Math.max(place.radius - scene.radius * 4, place.radius / 100);
    camera.far = place.radius + this.far();
    camera.updateProjectionMatrix();
    camera.updateMatrix();
  }
}
