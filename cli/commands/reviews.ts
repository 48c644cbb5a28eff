import { later } from './not-yet.ts';

export const reviewCommands = later('hold code reviews', 'describe review', 'create review');
