import {
  basename,
  deletePathTree,
  host,
  joinPath,
  loadFile,
  runUntilCancelled,
  saveFile,
  toNativePath,
} from '../../../core/index.ts';
import { nameAssets } from './viewer/name-assets.ts';
import type { ExternalAsset } from './viewer/viewer-messages.ts';

/** Blender says much before it gives up, and the reason on either output. */
function reasonOf(outputs: readonly Uint8Array[]): string {
  const errors = outputs.flatMap(
    (output) =>
      new TextDecoder()
        .decode(output)
        .match(/^\w*Error: .*$/gm)
        ?.at(-1) ?? [],
  );
  return errors[0] ?? 'Blender exited without an error message.';
}

/**
 * Runs in Blender. Scenes often name textures by places of the machine that they come from: what is lost there is taken
 * from the places that the viewer knows, by its name.
 */
const script = (folder: string): string => `
import bpy, json, os
folder = ${JSON.stringify(folder)}
with open(os.path.join(folder, 'places.json'), encoding='utf-8') as file:
    places = json.load(file)
assets = {}
for image in bpy.data.images:
    if image.source != 'FILE' or image.packed_file or not image.filepath:
        continue
    reference = image.filepath
    name = os.path.basename(reference.replace('\\\\', '/'))
    path = os.path.normpath(bpy.path.abspath(reference, library=image.library))
    if not os.path.isfile(path):
        path = places.get(reference) or places.get(name.lower(), '')
        if path:
            image.filepath = path
            image.reload()
    assets[reference] = {'found': path != '', 'absPath': path, 'originalRef': reference}
with open(os.path.join(folder, 'assets.json'), 'w', encoding='utf-8') as file:
    json.dump(list(assets.values()), file)
bpy.ops.export_scene.gltf(filepath=os.path.join(folder, 'scene.glb'), export_format='GLB')
`;

/** A Blender scene that Blender itself turns into one that the viewer reads. */
export class BlendExport {
  private readonly blender: string;
  private readonly source: string;
  private folder = '';
  /** Where textures lie: those near the scene by their names in lower case, chosen ones by what the scene calls them. */
  private readonly places: Record<string, string>;

  constructor(blender: string, source: string, near: readonly string[]) {
    this.blender = blender;
    this.source = source;
    this.places = Object.fromEntries(near.map((path) => [basename(path).toLowerCase(), path]));
  }

  get path(): string {
    return joinPath(this.folder, 'scene.glb');
  }

  replace(originalRef: string, path: string): void {
    this.places[originalRef] = path;
  }

  /** Makes the scene anew, and tells which textures it uses. Scripts that it brings along stay unheard. */
  async run(cancel: AbortSignal): Promise<ExternalAsset[]> {
    this.remove();
    this.folder = await host().call('makeTempDir', 'preview-');
    try {
      await saveFile(joinPath(this.folder, 'places.json'), JSON.stringify(this.places));
      const quiet = ['--background', '--factory-startup', '--disable-autoexec', '--python-exit-code', '1'];
      const args = [...quiet, toNativePath(this.source), '--python-expr', script(this.folder)];
      const { code, stdout, stderr } = await runUntilCancelled(this.blender, args, {}, cancel);
      if (code !== 0) throw new Error(reasonOf([stderr, stdout]));
      const assets = new TextDecoder().decode(await loadFile(joinPath(this.folder, 'assets.json')));
      return nameAssets(JSON.parse(assets) as ExternalAsset[]);
    } catch (error) {
      this.remove();
      throw error;
    }
  }

  /** The scene can be large, and whoever has read it needs it no more. */
  remove(): void {
    if (this.folder) deletePathTree(this.folder).catch((error: unknown) => console.warn(error));
    this.folder = '';
  }
}
