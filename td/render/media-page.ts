/// <reference lib="dom" />

export interface MediaOrder {
  edge: number;
  /** The time of the frame to show; the first one of a shorter film. */
  filmSecond: number;
  /** The length of the waveform. */
  soundSeconds: number;
  /** How much of a sound file is read, since it is decoded in memory. */
  soundBytes: number;
  waveColor: string;
}

/**
 * Draws a frame of a film, or the waveform of a sound, as a data URL. Injected as source text into an empty page, where
 * `this` is a file input: it can refer to nothing but its argument and browser globals.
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
    // Both events can fire shortly before the frame can be drawn.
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
