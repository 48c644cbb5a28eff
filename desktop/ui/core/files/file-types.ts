// What the program knows of the files of creative tools. Keys are extensions as `extensionOf` gives them.

export const PreviewType = { IMAGE: 0, VIDEO: 1, AUDIO: 2 } as const;
export type PreviewType = (typeof PreviewType)[keyof typeof PreviewType];

export const ViewerMode = {
  NONE: 0,
  THREE_VIEWER: 1,
  IMG_VIEWER: 2,
  TEXT_VIEWER: 3,
  FONT: 4,
  MOVIE: 5,
  PDF_VIEWER: 6,
} as const;
export type ViewerMode = (typeof ViewerMode)[keyof typeof ViewerMode];

export interface FileType {
  description: string;
  viewer?: ViewerMode;
  /** The extension names a folder that the system presents as one file. */
  package?: boolean;
}

const videos = 'mpg mpeg mp4 mpeg4 m2v m4v mov wmv webm mkv vob avi svi'.split(' ');
const sounds = 'mp3 wav ogg aac m4a opus'.split(' ');

/** What a list plays for a file. */
export function previewTypeOf(extension: string): PreviewType {
  if (videos.includes(extension)) return PreviewType.VIDEO;
  return sounds.includes(extension) ? PreviewType.AUDIO : PreviewType.IMAGE;
}

/** The viewer that the preview opens. */
export function viewerModeOf(extension: string): ViewerMode {
  return Object.hasOwn(FILE_TYPES, extension) ? (FILE_TYPES[extension]!.viewer ?? ViewerMode.NONE) : ViewerMode.NONE;
}

export const FILE_TYPES: Readonly<Record<string, FileType>> = {
  blend: { description: 'Blender Scene', viewer: ViewerMode.THREE_VIEWER },
  fbx: { description: 'FBX Scene', viewer: ViewerMode.THREE_VIEWER },
  obj: { description: 'OBJ Scene', viewer: ViewerMode.THREE_VIEWER },
  gltf: { description: 'GLTF Scene', viewer: ViewerMode.THREE_VIEWER },
  glb: { description: 'GLB Scene', viewer: ViewerMode.THREE_VIEWER },
  stl: { description: 'STL Model', viewer: ViewerMode.THREE_VIEWER },
  usdz: { description: 'USDZ Scene', viewer: ViewerMode.THREE_VIEWER },
  usd: { description: 'USD Scene', viewer: ViewerMode.THREE_VIEWER },
  usda: { description: 'USDA Scene', viewer: ViewerMode.THREE_VIEWER },
  usdc: { description: 'USDC Scene', viewer: ViewerMode.THREE_VIEWER },
  ply: { description: 'PLY Point Cloud', viewer: ViewerMode.THREE_VIEWER },
  pcd: { description: 'PCD Point Cloud', viewer: ViewerMode.THREE_VIEWER },
  jpg: { description: 'JPEG Image', viewer: ViewerMode.IMG_VIEWER },
  jpeg: { description: 'JPEG Image', viewer: ViewerMode.IMG_VIEWER },
  png: { description: 'PNG Image', viewer: ViewerMode.IMG_VIEWER },
  gif: { description: 'GIF Image', viewer: ViewerMode.IMG_VIEWER },
  svg: { description: 'SVG Image', viewer: ViewerMode.IMG_VIEWER },
  webp: { description: 'WebP Image', viewer: ViewerMode.IMG_VIEWER },
  avif: { description: 'AVIF Image', viewer: ViewerMode.IMG_VIEWER },
  bmp: { description: 'Bitmap Image', viewer: ViewerMode.IMG_VIEWER },
  ico: { description: 'Icon File', viewer: ViewerMode.IMG_VIEWER },
  cur: { description: 'Cursor Bitmap', viewer: ViewerMode.IMG_VIEWER },
  dds: { description: 'DDS Image', viewer: ViewerMode.IMG_VIEWER },
  mov: { description: 'MOV File', viewer: ViewerMode.MOVIE },
  m4v: { description: 'M4V File', viewer: ViewerMode.MOVIE },
  mp4: { description: 'MP4 File', viewer: ViewerMode.MOVIE },
  mkv: { description: 'MKV Video', viewer: ViewerMode.MOVIE },
  avi: { description: 'AVI Video', viewer: ViewerMode.MOVIE },
  pdf: { description: 'PDF Document', viewer: ViewerMode.PDF_VIEWER },
  ttf: { description: 'Font File', viewer: ViewerMode.FONT },
  zpr: { description: 'ZBrush Document' },
  zbr: { description: 'ZBrush Document' },
  ztl: { description: 'ZBrush Document' },
  c4d: { description: 'Cinema 4D Scene' },
  sbsar: { description: 'Substance Archive' },
  spp: { description: 'Substance Painter Project' },
  sbs: { description: 'Substance Designer Document' },
  sketch: { description: 'Sketch Design File' },
  kra: { description: 'Krita File' },
  afphoto: { description: 'Affinity Photo Document' },
  afdesign: { description: 'Affinity Designer Document' },
  afpub: { description: 'Affinity Publisher Document' },
  pur: { description: 'PureRef Scene' },
  orbx: { description: 'Octane Orbx' },
  xd: { description: 'XD Document' },
  pxd: { description: 'Pixelmator Document', package: true },
  art4: { description: 'Art Text 4 Document' },
  amdn: { description: 'Amadine Document' },
  psd: { description: 'Photoshop Document' },
  psb: { description: 'Photoshop Large Document' },
  ai: { description: 'Illustrator Document' },
  fig: { description: 'Figma Document' },
  spline: { description: 'Spline Design Scene' },
  wire: { description: 'Alias Concept Document' },
  ccproject: { description: 'Character Creator File' },
  mtlx: { description: 'MaterialX' },
  uasset: { description: 'UE Asset' },
  uproject: { description: 'UE Project' },
  umap: { description: 'UE Map' },
  aep: { description: 'Adobe After Effects Project' },
  prproj: { description: 'Adobe Premiere Project' },
  ma: { description: 'Autodesk Maya' },
  max: { description: 'Autodesk 3ds Max' },
  '3ds': { description: 'Autodesk 3ds Max' },
  eps: { description: 'EPS Image' },
  app: { description: 'Application', package: true },
  xcodeproj: { description: 'Xcode Project', package: true },
  py: { description: 'Python Script' },
  txt: { description: 'Text Document' },
  mp3: { description: 'MP3 Audio' },
  wav: { description: 'WAV Audio' },
  tif: { description: 'TIFF Image' },
  tiff: { description: 'TIFF Image' },
  exr: { description: 'EXR Image' },
  hdr: { description: 'HDR Image' },
  dng: { description: 'DNG Image' },
  tga: { description: 'TGA Image' },
  pcx: { description: 'PCX Exchange' },
  emf: { description: 'Enhanced Metafile' },
  pfm: { description: 'PFM Image' },
  pam: { description: 'PAM Image' },
  pbm: { description: 'PBM Image' },
  pdd: { description: 'PDD Image' },
  jp2: { description: 'JP2 Image' },
  j2k: { description: 'J2K Image' },
  jpx: { description: 'JPX Image' },
  j2c: { description: 'J2C Image' },
  jpc: { description: 'JPC Image' },
  sct: { description: 'SCT Image' },
  ppm: { description: 'PPM Image' },
  pgm: { description: 'PGM Image' },
  heic: { description: 'HEIC Image' },
};
