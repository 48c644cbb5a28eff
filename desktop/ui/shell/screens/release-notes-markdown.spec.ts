import { renderReleaseNotes } from './release-notes-markdown.ts';

const drawn = (markdown: string) => {
  const page = document.createElement('div');
  page.innerHTML = renderReleaseNotes(markdown, 'file:///opt/orvik/extra/releasenotes.md');
  return page;
};

it('gives headings an address, emoji their picture, and blocks their attributes', () => {
  const page = drawn('## Faster thumbnails\n\n:rocket: ![images-40 a ship](ship.png){.wide}');
  expect(page.querySelector('h2')!.id).toBe('faster-thumbnails');
  expect(page.querySelector('p')!.textContent).toContain('🚀');
  expect(page.querySelector('img')!.className).toBe('wide');
  expect(page.querySelector('img')!.alt).toBe('images-40 a ship');
  expect(page.querySelector('img')!.src).toBe('file:///opt/orvik/extra/ship.png');
});

it('plays videos at once, silent and looping, and leaves sound to the reader', () => {
  const page = drawn('![a tour](tour.MP4)\n\n![a tune](tune.ogg)\n\n![a picture](tune.png)');
  const video = page.querySelector('video')!;
  expect(video.className).toBe('html5-video-player');
  expect(['autoplay', 'playsinline', 'loop', 'muted', 'controls'].filter((name) => video.hasAttribute(name))).toEqual([
    'autoplay',
    'playsinline',
    'loop',
    'muted',
  ]);
  expect(page.querySelector('audio.html5-audio-player')!.hasAttribute('controls')).toBe(true);
  expect(page.querySelectorAll('img')).toHaveLength(1);
});

it('keeps HTML, makes links of links only, and changes no quotes', () => {
  const page = drawn('<kbd>F5</kbd> "see" www.example.org and [the page](https://example.org) (c)');
  expect(page.querySelector('kbd')!.textContent).toBe('F5');
  expect(page.textContent!.trim()).toBe('F5 "see" www.example.org and the page (c)');
  const links = [...page.querySelectorAll('a')].map((link) => [link.href, link.target, link.rel]);
  expect(links).toEqual([['https://example.org/', '_blank', 'noopener']]);
});

it('drops what runs, and keeps the rest of the HTML as it stands', () => {
  const html =
    '<div id="new" class="wide" style="color: red"><video src="a.mp4" width="300" controls poster="a.png"></video></div>';
  const runs =
    '<script>1</script><iframe src="b.html"></iframe><img src="c.png" onerror="1"><a href="javascript:1">d</a>';
  expect(drawn(html).innerHTML.trim()).toBe(html.replaceAll('controls', 'controls=""'));
  expect(drawn(`<div>${runs}</div>`).innerHTML.trim()).toBe('<div><img src="c.png"><a>d</a></div>');
});
