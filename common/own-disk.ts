import { statfsSync } from 'node:fs';

/**
 * File systems that a machine has for itself: ext4, Btrfs, XFS, F2FS, ZFS, eCryptfs, tmpfs, those of containers, and FAT, exFAT
 * and NTFS.
 */
const ownDisks = [
  0xef53, 0x9123683e, 0x58465342, 0xf2f52010, 0x2fc12fc1, 0xf15f, 0x01021994, 0x794c7630, 0x4d44, 0x2011bab0,
  0x7366746e,
];

/** Whether no other machine has to do with the disk of a folder. Only Linux tells. */
export const isOwnDisk = (folder: string): boolean => ownDisks.includes(statfsSync(folder).type);
