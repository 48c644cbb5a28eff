// What the page and its 3D viewer say to each other. The viewer works in a worker of its own: a scene that takes long,
// or never ends, holds up nobody, and all that it took is free again when the worker ends.

export const DisplayMode = { PHONG: 1, WIREFRAME: 2, NORMAL: 3, UV: 4 } as const;
export type DisplayMode = (typeof DisplayMode)[keyof typeof DisplayMode];

/** How a scene is shown. */
export interface SceneLook {
  /** The name of the environment that lights it and stands behind it; empty for none. */
  viewportHdr: string;
  displayMode: DisplayMode;
  viewportGrid: boolean;
  viewportAutorotate: boolean;
}

/** All places are addresses that a worker can load. */
export interface SceneSource {
  content: string;
  extension: string;
  /** Where the references of the scene begin, with "/" at the end. */
  folder: string;
  /** The files near the scene, where lost references may be found again. */
  neighbours: string[];
  /** Those of them that are pipes and the like, for which a worker would wait for ever. */
  endless: string[];
  /** Where the daemon's pictures of those neighbours are that no worker can draw, by the addresses of the files. */
  drawn: Record<string, string>;
  /** Images that the user chose for lost ones, by the references of those. */
  replacements: Record<string, string>;
  /** Where the program keeps what unpacks packed scenes, and the environments. */
  resources: string;
}

/** A file that a scene refers to. */
export interface ExternalAsset {
  /** Of those of one scene, no two have the same. */
  name: string;
  found: boolean;
  /** Empty when it is missing. */
  absPath: string;
  /** As the scene has it. */
  originalRef: string;
}

export interface ViewSize {
  width: number;
  height: number;
  pixelRatio: number;
}

/** What a person does to the camera: shares of the height of the view, and a factor for the distance. */
export interface CameraMove {
  turn?: [right: number, down: number];
  shift?: [right: number, down: number];
  zoom?: number;
  reset?: true;
}

export type ToViewer =
  | { open: SceneSource; canvas: OffscreenCanvas; look: SceneLook; size: ViewSize }
  | { look: SceneLook }
  | { size: ViewSize }
  /** The address of an image in place of one that the scene refers to. */
  | { replace: { originalRef: string; with: string } }
  /** The address of the same scene, made anew. */
  | { reopen: string }
  | { move: CameraMove };

export type FromViewer = { assets: ExternalAsset[] } | { shown: true; vertexCount: number | null } | { failed: string };
