import { formatReviewStateLabel, getReviewDotClass } from './review-state.ts';

it.each([
  ['needsReview', 'ovk-review-dot-needs-review', 'Needs Review'],
  ['approved:commit', 'ovk-review-dot-approved', 'Approved'],
  ['constructor', 'ovk-review-dot-approved', 'constructor'],
  ['', 'ovk-review-dot-approved', ''],
])('shows a review that is "%s"', (label, dot, name) =>
  expect([getReviewDotClass(label), formatReviewStateLabel(label)]).toEqual([dot, name]),
);
