export { extensionOf } from './content-kind.ts';
export { DrawingPool, type DrawingLimits } from './drawing-pool.ts';
export type { Picture } from './picture.ts';
