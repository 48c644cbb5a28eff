import { readScene } from './read-scene.ts';
import { SceneView } from './scene-view.ts';
import type { FromViewer, SceneSource, ToViewer } from './viewer-messages.ts';

const tell = (message: FromViewer): void => postMessage(message);
let opened: { view: SceneView; source: SceneSource } | undefined;

async function show({ view, source }: NonNullable<typeof opened>): Promise<void> {
  const { scene, externalAssets } = await readScene(source, view.renderer, view.draw);
  view.show(scene);
  tell({ assets: externalAssets });
  tell({ shown: true, vertexCount: ['ply', 'pcd'].includes(source.extension) ? view.countVertices() : null });
}

async function hear(message: ToViewer): Promise<void> {
  if ('open' in message) {
    opened = { view: new SceneView(message.canvas, message.open.resources), source: message.open };
    opened.view.resize(message.size);
    opened.view.setLook(message.look);
    return show(opened);
  }
  if (!opened) return;
  const { view, source } = opened;
  if ('look' in message) view.setLook(message.look);
  else if ('size' in message) view.resize(message.size);
  else if ('move' in message) view.move(message.move);
  else {
    if ('reopen' in message) source.content = message.reopen;
    else source.replacements[message.replace.originalRef] = message.replace.with;
    await show(opened);
  }
}

addEventListener('message', ({ data }: MessageEvent<ToViewer>) => {
  hear(data).catch((error: unknown) => tell({ failed: error instanceof Error ? error.message : String(error) }));
});
