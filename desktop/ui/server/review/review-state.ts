/** How the state of a review is shown: a dot of its own colour and shape, and a name. */
const states: Readonly<Record<string, { look: string; name: string }>> = {
  needsReview: { look: 'needs-review', name: 'Needs Review' },
  needsRevision: { look: 'needs-revision', name: 'Needs Revision' },
  rejected: { look: 'rejected', name: 'Rejected' },
  archived: { look: 'archived', name: 'Archived' },
  approved: { look: 'approved', name: 'Approved' },
  'approved:commit': { look: 'approved', name: 'Approved' },
};
const known = (label: string) => (Object.hasOwn(states, label) ? states[label] : undefined);

export const getReviewDotClass = (label: string): string => `ovk-review-dot-${known(label)?.look ?? 'approved'}`;

/** A state that the program doesn't know keeps its own word. */
export const formatReviewStateLabel = (label: string): string => known(label)?.name ?? label;
