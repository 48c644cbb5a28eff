/** Whether this process has kept something of a file that could show in the pictures of others. */
export const traces = { areLeft: false };
