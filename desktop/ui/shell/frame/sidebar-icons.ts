import type { Volume } from '../../core/index.ts';

export const FAVORITE_FOLDER_ICONS: Record<string, string> = {
  home: 'tablerHome',
  desktop: 'tablerDeviceDesktop',
  documents: 'tablerFileText',
  downloads: 'tablerFileDownload',
  music: 'tablerMusic',
  pictures: 'tablerPhoto',
  videos: 'tablerMovie',
  'ravelint orvik': 'orvikMark',
};

export const CLOUD_SERVICE_ICONS: Record<string, string> = {
  dropbox: 'tablerBrandDropbox',
  'dropbox personal': 'tablerBrandDropbox',
  'dropbox business': 'tablerBrandDropbox',
  'google drive': 'tablerBrandGoogleDrive',
};

export const volumeIcon = ({ isCard, isUsb }: Volume): string =>
  isCard ? 'tablerDeviceSdCard' : isUsb ? 'tablerDeviceUsb' : 'featherHardDrive';

/** The product's mark, as an icon among the others. */
export const orvikMark =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round"><circle cx="12" cy="12" r="8"/><path d="M12 4v5.5M17.6 17.7l-3.4-3.3"/><circle cx="12" cy="12" r="1.6" fill="currentColor" stroke="none"/></svg>';
