/** Packages: folders that the Finder shows as one file. */
const packages = /\.(app|appex|band|bundle|logicx|photoslibrary|playground|plugin|prefpane|rtfd|scptd|xcodeproj)$/i;

export function isPackageFolder(name: string, platform: string = process.platform): boolean {
  return platform === 'darwin' && packages.test(name);
}
