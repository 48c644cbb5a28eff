import { TestBed, type ComponentFixture } from '@angular/core/testing';
import { ProgressService } from '../../core/index.ts';
import { mount } from '../../testing/mount.ts';
import { ProgressStripComponent } from './progress-strip.component.ts';

let fixture: ComponentFixture<ProgressStripComponent>;
let service: ProgressService;

beforeEach(async () => {
  fixture = await mount(ProgressStripComponent);
  service = TestBed.inject(ProgressService);
});

/** What the strip shows now: whether something moves, then the text of each banner, "(closed)" when folded away. */
async function shown(): Promise<string[]> {
  await fixture.whenStable();
  const strip = fixture.nativeElement as HTMLElement;
  const texts = [...strip.querySelectorAll('.banner')].map((banner) => {
    const isOpen = banner.closest('.details')?.classList.contains('open') ?? true;
    const parts = [...banner.querySelectorAll('p, button')].map((part) =>
      part.textContent!.replace(/\s+/g, ' ').trim(),
    );
    return `${isOpen ? '' : '(closed) '}${parts.join(' | ')}`;
  });
  return strip.querySelector('.runner') ? ['moves', ...texts] : texts;
}

const press = (label: string): void =>
  [...(fixture.nativeElement as HTMLElement).querySelectorAll('button')]
    .find((button) => button.textContent?.trim() === label)!
    .click();

it('moves while something runs, and tells of what was cancelled until that is closed', async () => {
  const [scan, trash] = ['Scan', 'Discard'].map((name) =>
    service.registerTask({ name, description: 'Takes a while', determinate: false }),
  );
  service.updateTask(scan!);
  expect(await shown()).toEqual(['moves']);
  service.cancelTask(trash!);
  expect(await shown()).toEqual(['Discard cancelled Takes a while | Close']);
  press('Close');
  expect(await shown()).toEqual(['moves']);
});

it('opens the details of the first task on request, and by themselves when it is done', async () => {
  const upload = service.registerTask({ name: 'Upload', description: '12 files' });
  upload.onCancel = vi.fn();
  service.updateTask(upload);
  expect(await shown()).toEqual(['(closed) Upload 12 files | Cancel | Hide']);

  (fixture.nativeElement as HTMLElement).querySelector('.bar')!.dispatchEvent(new MouseEvent('mouseenter'));
  expect(await shown()).toEqual(['Upload 12 files | Cancel | Hide']);
  press('Cancel');
  expect(upload.onCancel).toHaveBeenCalledOnce();

  const second = service.registerTask({ name: 'Second' });
  service.updateTask(second);
  expect(await shown()).toEqual(['(closed) Upload 12 files | Cancel | Hide']);

  upload.progress = 1;
  service.updateTask(upload);
  expect(await shown()).toEqual(['Upload completed 12 files | Done']);
  press('Done');
  expect(await shown()).toEqual(['(closed) Second An anonymous task that does something. | Hide']);
});
