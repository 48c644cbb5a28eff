export {
  openGenericModal,
  type GenericModalAction,
  type GenericModalData,
  type GenericModalResult,
} from './dialogs/generic-modal.ts';
