import type { UpdateInfo } from '../../../app/shared/channels.ts';

export type UpdaterButton = 'close' | 'changelog' | 'download' | 'cancel' | 'restart';

const offline = ['net::ERR_INTERNET_DISCONNECTED', 'net::ERR_NAME_NOT_RESOLVED'];

export const updateErrorText = (text: string): string =>
  offline.includes(text)
    ? "We can't check for updates right now. There seems to be a problem with the internet connection."
    : text;

/** The disk images for this machine's processor. */
export const diskImagesFor = (arch: string, files: UpdateInfo['files']): string[] =>
  files.map(({ url }) => url).filter((url) => url.endsWith('.dmg') && url.includes(`-${arch}`));
