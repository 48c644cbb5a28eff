/// <reference lib="dom" />

/** How a file is to be drawn. */
export interface MediaOrder {
  edge: number;
  /** The moment of a film to show; of a shorter one it is the first. */
  filmSecond: number;
  /** As much of a sound as its wave tells of. */
  soundSeconds: number;
  /** A sound is unpacked in memory, so only its beginning is taken. */
  soundBytes: number;
  waveColor: string;
}

/**
 * Draws a frame of a film, or the wave of a sound, and gives the picture as a data address. This function's own text runs
 * in an empty page, on a file field: it can use nothing but its argument and the browser.
 */
export async function drawMedia(this: HTMLInputElement, order: MediaOrder): Promise<string> {
  const file = this.files![0]!;
  const canvas = document.createElement('canvas');
  const surface = canvas.getContext('2d')!;
  const resize = (width: number, height: number): void => {
    canvas.width = Math.max(1, Math.round(width));
    canvas.height = Math.max(1, Math.round(height));
  };

  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'auto' });
  const reach = (event: string): Promise<unknown> =>
    new Promise((resolve, reject) => {
      video.addEventListener(event, resolve, { once: true });
      video.addEventListener('error', () => reject(new Error(video.error!.message)), { once: true });
    });
  video.src = URL.createObjectURL(file);
  await reach('loadeddata');
  const { videoWidth, videoHeight, duration } = video;
  if (videoWidth) {
    if (Number.isFinite(duration) && duration > order.filmSecond) {
      video.currentTime = order.filmSecond;
      await reach('seeked');
    }
    const scale = Math.min(1, order.edge / Math.max(videoWidth, videoHeight));
    resize(videoWidth * scale, videoHeight * scale);
    const isEmpty = (): boolean =>
      surface.getImageData(0, 0, canvas.width, canvas.height).data.every((value) => value === 0);
    // The browser may say that it has the frame a moment before it can draw it.
    do {
      await new Promise((resolve) => setTimeout(resolve, 10));
      surface.drawImage(video, 0, 0, canvas.width, canvas.height);
    } while (isEmpty());
    return canvas.toDataURL('image/jpeg', 0.85);
  }

  // The lowest rate that every browser knows: a wave needs no more.
  const decoder = new OfflineAudioContext(1, 1, 8000);
  const sound = await decoder.decodeAudioData(await file.slice(0, order.soundBytes).arrayBuffer());
  const channels = Array.from({ length: sound.numberOfChannels }, (_, at) => sound.getChannelData(at));
  const length = Math.min(sound.length, order.soundSeconds * sound.sampleRate);
  resize(order.edge, order.edge / 2);
  surface.fillStyle = order.waveColor;
  for (let column = 0; column < canvas.width; column++) {
    const from = Math.floor((column * length) / canvas.width);
    const to = Math.max(from + 1, Math.floor(((column + 1) * length) / canvas.width));
    let loudness = 0;
    for (let at = from; at < to; at++)
      loudness += Math.abs(channels.reduce((sum, channel) => sum + channel[at]!, 0)) / channels.length;
    const height = Math.max(1, Math.round((loudness / (to - from)) * canvas.height));
    surface.fillRect(column, Math.floor((canvas.height - height) / 2), 1, height);
  }
  return canvas.toDataURL('image/png');
}
