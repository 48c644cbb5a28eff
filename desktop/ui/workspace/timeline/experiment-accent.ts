import { hexFromColorText } from '../../core/index.ts';
import { type ExperimentCard, getColorProperty } from '../../versions/index.ts';

/** The main line of work, as `--accent` has it. */
const MAIN_COLOUR = '#2D69AD';

/** The colour that marks whatever belongs to the line of work that the workspace is on. */
export function getLocalVersionsAccentColor(card: ExperimentCard | null): string {
  return card?.experiment ? hexFromColorText(getColorProperty(card.experiment)) : MAIN_COLOUR;
}
