import { manifest } from '../../../app/shared/manifest.ts';
import { host } from '../system/host.ts';

/** The build fills in the changelist that it was made from. */
export const BUILD_INFO: { changelist: string } = { changelist: manifest.changelist };

export function getBuildChangelist(): string {
  return BUILD_INFO.changelist.includes('@') ? 'development' : BUILD_INFO.changelist;
}

/** Version, system, processor and build, for reports. */
export function getAppVersionString(): string {
  const { appVersion, platform, arch } = host().boot;
  return `v${appVersion}/${platform}/${arch}/${getBuildChangelist()}`;
}
