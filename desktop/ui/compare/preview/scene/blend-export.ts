import { deletePathTree, host, joinPath, runUntilCancelled, toNativePath } from '../../../core/index.ts';

/** A scene that was turned into one that the viewer reads. */
export interface ExportedScene {
  path: string;
  remove(): void;
}

/** Blender says much before it gives up, and the reason on either output. */
function reasonOf(outputs: readonly Uint8Array[]): string {
  const errors = outputs.flatMap(
    (output) =>
      new TextDecoder()
        .decode(output)
        .match(/^\w*Error: .*$/gm)
        ?.at(-1) ?? [],
  );
  return errors[0] ?? 'Blender has ended without a word.';
}

/** Lets Blender turn its scene into a common one. Scripts that the scene brings along stay unheard. */
export async function exportBlend(blender: string, path: string, cancel: AbortSignal): Promise<ExportedScene> {
  const folder = await host().call('makeTempDir', 'preview-');
  const target = joinPath(folder, 'scene.glb');
  const remove = (): void => void deletePathTree(folder).catch((error: unknown) => console.warn(error));
  const script = `import bpy; bpy.ops.export_scene.gltf(filepath=${JSON.stringify(target)}, export_format='GLB')`;
  const quiet = ['--background', '--factory-startup', '--disable-autoexec', '--python-exit-code', '1'];
  try {
    const args = [...quiet, toNativePath(path), '--python-expr', script];
    const { code, stdout, stderr } = await runUntilCancelled(blender, args, {}, cancel);
    if (code !== 0) throw new Error(reasonOf([stderr, stdout]));
    return { path: target, remove };
  } catch (error) {
    remove();
    throw error;
  }
}
