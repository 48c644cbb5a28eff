import { counted, type DecisionGate, type GateOption, isOrAre, type SelectionPhrases } from '../../core/index.ts';
import { type CheckoutFacts, describeLockHolders } from './checkout-facts.ts';

export const GET_LATEST = 'getLatest';
export const CLAIM_AND_LOCK = 'claimAndLock';

export function buildOutdatedRevisionGate(facts: CheckoutFacts, phrases: SelectionPhrases): DecisionGate {
  const count = facts.outdatedCount;
  const what = phrases.plural ? `${count} of the selected items ${isOrAre(count)}` : `${phrases.determinedCap} is`;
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

function exclusiveClaim({ exclusiveCount: count }: CheckoutFacts, phrases: SelectionPhrases): GateOption {
  const what = phrases.plural
    ? `${count} of the selected items ${isOrAre(count)} an exclusive type`
    : `${phrases.determinedCap} is marked as an exclusive type`;
  const them = count === 1 ? 'it' : 'them';
  return {
    id: 'claim',
    label: `Check out exclusive ${phrases.noun}`,
    description: `${what}. Claiming ${them} prevents others from working on ${them} until you submit or free ${them}.`,
    icon: 'tablerFlag',
    enabled: true,
  };
}

function claimAndLock(facts: CheckoutFacts, { noun, determined, determinedCap, plural }: SelectionPhrases): GateOption {
  const count = facts.lockedByOtherCount;
  const what = plural ? `${counted(count, 'selected file')} ${isOrAre(count)}` : `${determinedCap} is`;
  return {
    id: CLAIM_AND_LOCK,
    label: `Check out and lock ${noun}`,
    description: `Make ${determined} writable and prevent anybody else from submitting changes until you submit or free ${determined}.`,
    icon: 'tablerLock',
    enabled: !count,
    disabledReason: count ? `${what} locked by ${describeLockHolders(facts)}.` : undefined,
  };
}

export function buildLockGate(facts: CheckoutFacts, phrases: SelectionPhrases): DecisionGate {
  const { noun, determined, determinedCap, plural } = phrases;
  const effect = `Prevent others from pushing changes to ${determined} until you unlock ${determined} or submit your changes.`;
  const count = facts.lockedByOtherCount;
  const what = plural ? `${count} of the selected files ${isOrAre(count)}` : `${determinedCap} is`;
  const refused = `${what} already locked by somebody else, so the server will refuse ${count === 1 ? 'it' : 'those'}.`;
  const sentences = [effect, count ? refused : '', facts.factsComplete ? '' : notInspected(facts, 'lock state')];
  return {
    id: 'files.lock.confirm',
    title: `Lock ${noun}`,
    prompt: sentences.filter(Boolean).join(' '),
    facts: { ...facts },
    options: [{ id: 'lock', label: `Lock ${noun}`, description: effect, icon: 'tablerLock', enabled: true }],
  };
}
