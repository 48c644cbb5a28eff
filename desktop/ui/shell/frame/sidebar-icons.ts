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
