const knownTypes = ['mainline', 'development', 'sparsedev', 'release', 'sparserel', 'virtual', 'task'];

/** The type itself, or "unknown" for one that the program has no look for. */
export const normalizeStreamType = (type: string): string => (knownTypes.includes(type) ? type : 'unknown');

/** How the small label of a stream's type looks. */
export const streamPillClass = (type: string): string => `ovk-stream-pill-${normalizeStreamType(type)}`;

/** How the card of the current stream looks. */
export const streamCardClass = (type: string): string => `ovk-stream-card-${normalizeStreamType(type)}`;
