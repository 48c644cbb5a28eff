import { open, shrink, type Picture } from './picture.ts';

/** The mark on the icon of a file type: an SVG path in a box of 48 × 48, and its colour. */
interface Family {
  extensions: string;
  color: string;
  mark: string;
}

const families: Family[] = [
  {
    extensions:
      'ts tsx js jsx mjs py c h cc cpp hpp cs java kt swift go rs rb php lua sh bash bat ps1 html css scss glsl hlsl shader gd mel ms',
    color: '#8db9f2',
    mark: 'M17 13L6 24l11 11M31 13l11 11-11 11',
  },
  {
    extensions: 'json xml yaml yml toml ini cfg conf csv tsv sql db sqlite mtlx',
    color: '#7cc7b8',
    mark: 'M8 12h32M8 24h32M8 36h32M20 12v24',
  },
  { extensions: 'txt md rtf doc docx odt log pages tex', color: '#c9ced5', mark: 'M8 10h32M8 19h32M8 28h32M8 37h20' },
  {
    extensions: 'zip rar 7z gz tgz tar xz bz2 zst iso dmg pkg deb rpm unitypackage',
    color: '#d9b56a',
    mark: 'M24 5v5M24 15v5M18 10h5M18 20h5M25 15h5M19 27h10v14H19zM24 33v3',
  },
  {
    extensions: 'xls xlsx ods numbers ppt pptx odp key',
    color: '#8fce8a',
    mark: 'M9 40V24M19 40V10M29 40V18M39 40V29',
  },
  {
    extensions: 'exe msi app dll so dylib appimage bin',
    color: '#a1a7af',
    mark: 'M8 10h32v28H8zM8 18h32M14 26l5 4-5 4',
  },
  {
    extensions:
      'blend fbx obj gltf glb stl usd usda usdc usdz ply pcd ma mb max 3ds c4d ztl zpr zbr hip hiplc abc dae skp wire uasset umap uproject unity prefab spline',
    color: '#d79a78',
    mark: 'M24 5l17 9.5v19L24 43 7 33.500v-19zM7 14.500L24 24l17-9.500M24 24v19',
  },
  {
    extensions:
      'psd psb ai eps kra xcf afphoto afdesign afpub sketch fig xd pxd clip procreate spp sbs sbsar pur png jpg jpeg gif svg webp avif bmp ico cur tif tiff exr hdr dng tga pcx heic dds cr2 nef arw',
    color: '#c79be0',
    mark: 'M6 9h36v30H6zM6 33l11-12 9 9 6-6 10 9M31 17.500h.1',
  },
  {
    extensions: 'mov m4v mp4 mkv avi webm wmv mpg mpeg flv aep prproj drp',
    color: '#e39090',
    mark: 'M6 10h36v28H6zM20 17.500v13L31 24z',
  },
  {
    extensions: 'mp3 wav ogg aac m4a opus flac aif aiff mid als flp',
    color: '#8db9f2',
    mark: 'M7 20v8M15.500 13v22M24 7v34M32.500 15v18M41 20v8',
  },
  { extensions: 'ttf otf woff woff2 ttc', color: '#c9ced5', mark: 'M9 40L24 8l15 32M15 28h18' },
  { extensions: 'pdf', color: '#e39090', mark: 'M8 10h32M8 19h32M8 28h32M8 37h20' },
];

const plain: Family = { extensions: '', color: '#8b929c', mark: 'M8 10h32M8 19h32M8 28h20' };

const escape = (text: string): string => text.replace(/[<>&]/g, (sign) => `&#${sign.codePointAt(0)};`);

/** The icon of a file type as SVG. Takes the extension in lower case. */
export function typeIcon(extension: string): string {
  const { color, mark } = families.find(({ extensions }) => extensions.split(' ').includes(extension)) ?? plain;
  const label = extension.length > 5 ? '' : escape(extension.toUpperCase());
  const [size, top] = label ? [40, 46] : [48, 58];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="16 13 130 130" width="130" height="130">
    <path d="M46 30a7 7 0 017-7h38l25 25v78a7 7 0 01-7 7H53a7 7 0 01-7-7z" fill="#50565f"/>
    <path d="M91 23l25 25H97a6 6 0 01-6-6z" fill="#7c838d"/>
    <svg x="${81 - size / 2}" y="${top}" width="${size}" height="${size}" viewBox="0 0 48 48">
      <path d="${mark}" fill="none" stroke="${color}" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/>
    </svg>
    <path d="M46 100h70v26a7 7 0 01-7 7H53a7 7 0 01-7-7z" fill="${label ? '#2a2d32' : 'none'}"/>
    <text x="81" y="123" text-anchor="middle" fill="${color}" font-size="${label.length > 4 ? 18 : 21}" font-weight="700"
      font-family="Roboto, Segoe UI, Helvetica Neue, Arial, Liberation Sans, DejaVu Sans, sans-serif">${label}</text>
  </svg>`;
}

export async function drawTypeIcon(extension: string, edge: number): Promise<Picture> {
  const drawing = Buffer.from(typeIcon(extension));
  return await shrink(open(drawing, (72 * edge) / 130), edge);
}
