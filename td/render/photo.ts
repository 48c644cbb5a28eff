import { open, shrink, type Picture } from './picture.ts';

export const draw = (path: string, edge: number): Promise<Picture> => shrink(open(path), edge);
