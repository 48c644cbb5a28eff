import type { DecisionGate, GateOption, SelectionPhrases } from '../../core/index.ts';
import { type CheckoutFacts, describeLockHolders } from './checkout-facts.ts';

export const GET_LATEST = 'getLatest';
export const CLAIM_AND_LOCK = 'claimAndLock';

export function buildOutdatedRevisionGate(facts: CheckoutFacts, phrases: SelectionPhrases): DecisionGate {
  const what = phrases.plural ? `${facts.outdatedCount} of the selected items are` : `${phrases.determinedCap} is`;
  return {
    id: 'files.checkout.outdated-revision',
    title: `${phrases.nounCap} not on latest revision`,
    prompt: `${what} not on the latest revision. Checking out an outdated revision may cause conflicts when submitting.`,
    facts: { ...facts },
    options: [
      {
        id: GET_LATEST,
        label: 'Get latest and check out',
        description: 'Sync the outdated items first, then check out.',
        icon: 'tablerArrowDownToArc',
        enabled: true,
      },
      {
        id: 'checkoutAnyway',
        label: 'Check out anyway',
        description: 'Check out at the revision you currently have.',
        icon: 'tablerFlag',
        enabled: true,
      },
    ],
  };
}

const notInspected = ({ uninspectedCount }: CheckoutFacts, what: string): string =>
  `${uninspectedCount} selected ${uninspectedCount === 1 ? 'item' : 'items'} could not be inspected, so ${what} may be incomplete.`;

export function buildClaimModeGate(facts: CheckoutFacts, phrases: SelectionPhrases): DecisionGate {
  const { noun } = phrases;
  return {
    id: 'files.checkout.claim-mode',
    title: `Check out ${noun}`,
    prompt: facts.factsComplete ? '' : notInspected(facts, 'lock and revision state'),
    facts: { ...facts },
    options: facts.exclusiveCount
      ? [exclusiveClaim(facts, phrases)]
      : [
          {
            id: 'claim',
            label: `Check out ${noun}`,
            description: `Make ${phrases.determined} writable and communicate to others that you are working on ${phrases.determined}.`,
            icon: 'tablerFlag',
            enabled: true,
          },
          claimAndLock(facts, phrases),
        ],
  };
}

const exclusiveClaim = ({ exclusiveCount }: CheckoutFacts, phrases: SelectionPhrases): GateOption => ({
  id: 'claim',
  label: `Check out exclusive ${phrases.noun}`,
  description: phrases.plural
    ? `${exclusiveCount} of the selected items are an exclusive type. Claiming them prevents others from working on them until you submit or free them.`
    : `${phrases.determinedCap} is marked as an exclusive type. Claiming it prevents others from working on it until you submit or free it.`,
  icon: 'tablerFlag',
  enabled: true,
});

function claimAndLock(facts: CheckoutFacts, { noun, determined, determinedCap, plural }: SelectionPhrases): GateOption {
  const what = plural ? `${facts.lockedByOtherCount} selected files are` : `${determinedCap} is`;
  return {
    id: CLAIM_AND_LOCK,
    label: `Check out and lock ${noun}`,
    description: `Make ${determined} writable and prevent anybody else from submitting changes until you submit or free ${determined}.`,
    icon: 'tablerLock',
    enabled: !facts.lockedByOtherCount,
    disabledReason: facts.lockedByOtherCount ? `${what} locked by ${describeLockHolders(facts)}.` : undefined,
  };
}

export function buildLockGate(facts: CheckoutFacts, phrases: SelectionPhrases): DecisionGate {
  const { noun, determined, determinedCap, plural } = phrases;
  const effect = `Prevent others from pushing changes to ${determined} until you unlock ${determined} or submit your changes.`;
  const refused = plural
    ? `${facts.lockedByOtherCount} of the selected files are already locked by somebody else, so the server will refuse those.`
    : `${determinedCap} is already locked by somebody else, so the server will refuse it.`;
  const sentences = [
    effect,
    facts.lockedByOtherCount ? refused : '',
    facts.factsComplete ? '' : notInspected(facts, 'lock state'),
  ];
  return {
    id: 'files.lock.confirm',
    title: `Lock ${noun}`,
    prompt: sentences.filter(Boolean).join(' '),
    facts: { ...facts },
    options: [{ id: 'lock', label: `Lock ${noun}`, description: effect, icon: 'tablerLock', enabled: true }],
  };
}
