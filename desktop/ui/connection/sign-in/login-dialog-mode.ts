/** How a sign-in dialog ended. */
export const LoginDialogMode = { Back: 0, ContinueExisting: 1, Continue: 2 } as const;
export type LoginDialogMode = (typeof LoginDialogMode)[keyof typeof LoginDialogMode];
