export { CodeReviewUIFlowService } from './code-review-flow.service.ts';
export { CodeReviewService } from './code-review.service.ts';
export { ReviewPillComponent } from './review-pill.component.ts';
