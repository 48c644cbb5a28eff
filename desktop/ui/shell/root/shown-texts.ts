import { AriaDescriber } from '@angular/cdk/a11y';
import {
  type EnvironmentProviders,
  inject,
  Injectable,
  type Provider,
  provideEnvironmentInitializer,
  type Renderer2,
  RendererFactory2,
} from '@angular/core';
import { withSigns } from '../../core/index.ts';

/** What people read or hear of an element besides the texts in it. */
const told = new Set([
  'alt',
  'aria-label',
  'ariaLabel',
  'innerHTML',
  'innerText',
  'placeholder',
  'textContent',
  'title',
]);

const shown = (name: string, value: unknown): unknown =>
  typeof value === 'string' && told.has(name) ? withSigns(value) : value;

function honest(renderer: Renderer2): Renderer2 {
  // Elements of one kind share theirs.
  if (Object.hasOwn(renderer, 'setValue')) return renderer;
  const [setValue, setAttribute, setProperty] = [renderer.setValue, renderer.setAttribute, renderer.setProperty];
  renderer.setValue = (node, value) => setValue.call(renderer, node, withSigns(value));
  renderer.setAttribute = (element, name, value, namespace) =>
    setAttribute.call(renderer, element, name, shown(name, value) as string, namespace);
  renderer.setProperty = (element, name, value) => setProperty.call(renderer, element, name, shown(name, value));
  return renderer;
}

/** Tooltips are read aloud from texts of their own. */
@Injectable()
class HonestDescriber extends AriaDescriber {
  override describe(host: Element, message: string | HTMLElement, role?: string): void {
    super.describe(host, shown('title', message) as string, role);
  }

  override removeDescription(host: Element, message: string | HTMLElement, role?: string): void {
    super.removeDescription(host, shown('title', message) as string, role);
  }
}

/**
 * Names, descriptions and messages come from others and stand everywhere, so all that templates show passes here. Fields
 * keep the real text.
 */
export const provideHonestTexts = (): (Provider | EnvironmentProviders)[] => [
  { provide: AriaDescriber, useClass: HonestDescriber },
  provideEnvironmentInitializer(() => {
    const factory = inject(RendererFactory2);
    const create = factory.createRenderer.bind(factory);
    factory.createRenderer = (host, type) => honest(create(host, type));
  }),
];
