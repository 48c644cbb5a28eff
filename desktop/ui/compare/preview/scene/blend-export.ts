import { deletePathTree, host, joinPath, spawnCollect, toNativePath } from '../../../core/index.ts';

/** A scene that was turned into one that the viewer reads. */
export interface ExportedScene {
  path: string;
  remove(): void;
}

/** Lets Blender turn its scene into a common one. Scripts that the scene brings along stay unheard. */
export async function exportBlend(blender: string, path: string, cancel: AbortSignal): Promise<ExportedScene> {
  const folder = await host().call('makeTempDir', 'preview-');
  const target = joinPath(folder, 'scene.glb');
  const remove = (): void => void deletePathTree(folder).catch((error: unknown) => console.warn(error));
  const script = `import bpy; bpy.ops.export_scene.gltf(filepath=${JSON.stringify(target)}, export_format='GLB')`;
  const quiet = ['--background', '--factory-startup', '--disable-autoexec', '--python-exit-code', '1'];
  try {
    await spawnCollect(blender, [...quiet, toNativePath(path), '--python-expr', script], undefined, {}, cancel);
    return { path: target, remove };
  } catch (error) {
    remove();
    throw error;
  }
}
