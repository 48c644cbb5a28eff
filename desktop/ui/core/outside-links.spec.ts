import { mkdirSync, writeFileSync } from 'node:fs';
import { TestBed } from '@angular/core/testing';
import { click, openForTest } from '../testing/dialogs.ts';
import { installNodeHost } from '../testing/node-host.ts';
import { Analytics } from './log/analytics.ts';
import { OutsideLinks } from './outside-links.ts';
import { HelpTopic } from './prefs/app-constants.ts';

const providers = [{ provide: Analytics, useValue: { capture: () => {} } }];

// The manifest of a clone has none of these addresses.
it('shows the licences where a build has no address for its terms', async () => {
  const { resourcesPath } = installNodeHost().boot;
  mkdirSync(`${resourcesPath}/dist/ui`, { recursive: true });
  writeFileSync(`${resourcesPath}/dist/ui/3rdpartylicenses.txt`, 'Package: sails\nLicense: "MIT"\n');
  await openForTest(async () => TestBed.inject(OutsideLinks).openLicense(), providers);
  await vi.waitFor(() => expect(document.querySelector('pre')?.textContent).toBe('Package: sails\nLicense: "MIT"'));
  await click('id-orvik-licences-clickable-close');
});

it('opens its own guide at what somebody wants to learn', async () => {
  installNodeHost();
  const seen = vi.fn();
  Element.prototype.scrollIntoView = function () {
    seen(this.textContent);
  };
  onTestFinished(() => void Reflect.deleteProperty(Element.prototype, 'scrollIntoView'));
  await openForTest(async () => TestBed.inject(OutsideLinks).openDocsTopic(HelpTopic.Collaborate), providers);
  await vi.waitFor(() => expect(seen).toHaveBeenCalledWith('Working with others'));
  await click('id-orvik-guide-clickable-close');
});
