/** An entry of a pop-up menu. */
export interface MenuTemplateItem {
  label?: string;
  type?: 'separator';
  click?: (...args: unknown[]) => unknown;
  submenu?: MenuTemplateItem[];
  /** False and null disable the entry. */
  enabled?: boolean | null;
  /** False and null leave the entry out. */
  visible?: boolean | null;
  /** The text of an SVG icon, or the address of a picture. */
  icon?: string;
  /** A key to learn, shown beside the label; it binds nothing. */
  hint?: string;
}

/** Runs a handler so that the views notice what it changed. */
export type UpdateContext = (handler: () => unknown) => unknown;

const isSeparator = (item: MenuTemplateItem | undefined): boolean => item?.type === 'separator';

/** The entries as a menu shows them: no hidden ones, and separators only between others. */
export function cleanMenuTemplate(
  items: MenuTemplateItem[],
  update: UpdateContext = (handler) => handler(),
): MenuTemplateItem[] {
  const shown = items.filter(({ visible = true }) => visible);
  return shown
    .filter((item, place) => !isSeparator(item) || (place > 0 && !isSeparator(shown[place - 1])))
    .filter((item, place, kept) => !isSeparator(item) || place < kept.length - 1)
    .map((item) => {
      const { click, submenu, enabled } = item;
      return {
        ...item,
        ...(click && { click: (...args: unknown[]) => update(() => click(...args)) }),
        ...(!click && submenu && { submenu: cleanMenuTemplate(submenu, update) }),
        ...(enabled === null && { enabled: false }),
      };
    });
}
