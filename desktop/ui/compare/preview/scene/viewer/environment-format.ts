// How an environment is kept: the six sides of a box around the scene, each point in four numbers of half the usual
// length. They come once sharp, then smaller and more and more blurred, for surfaces that are less and less smooth.

/** In pixels, for each step from the sharp sides to those for the roughest surface. */
export const SIDE_EDGES = [128, 64, 32, 16, 8] as const;
export const SIDES = 6;
export const NUMBERS_A_POINT = 4;
