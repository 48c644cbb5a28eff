import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { PdfDocument } from './pdf-document.ts';

const library = readFileSync(createRequire(import.meta.url).resolve('@hyzyla/pdfium/pdfium.wasm'));
const open = (text: string, password?: string) =>
  PdfDocument.open(new Uint8Array(library).buffer, new TextEncoder().encode(text), password);

const page = `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]`;
const pdf = (pages: string[], more = '', trailer = '') => `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[9 0 R]>>>>endobj
2 0 obj<</Type/Pages/Kids[${pages.map((_, at) => `${at + 3} 0 R`).join(' ')}]/Count ${pages.length}>>endobj
${pages.map((each, at) => `${at + 3} 0 obj${each}>>endobj`).join('\n')}
${more}
trailer<</Root 1 0 R${trailer}>>
%%EOF`;
const stream = (number: number, content: string, facts = '') =>
  `${number} 0 obj<<${facts}/Length ${content.length}>>stream\n${content}\nendstream endobj`;

it('draws pages with what was filled in, and knows their text and where it stands', async () => {
  const font = '/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>';
  const field = '9 0 obj<</Type/Annot/Subtype/Widget/FT/Tx/T(a)/Rect[300 0 400 100]/AP<</N 8 0 R>>>>endobj';
  const document = await open(
    pdf(
      [`${page}/Rotate 90`, `${page}${font}/Contents 7 0 R/Annots[9 0 R]`],
      [
        stream(
          7,
          '1 0 0 rg 0 0 100 100 re f BT /F 20 Tf 100 150 Td (Oak) Tj 0 -60 Td (Größe) Tj ET'.replace(
            'öß',
            '\\366\\337',
          ),
        ),
        stream(8, '0 0 1 rg 0 0 100 100 re f', '/Type/XObject/Subtype/Form/BBox[0 0 100 100]'),
        field,
      ].join('\n'),
    ),
  );
  expect([document.pageCount, document.pageSize(0), document.pageSize(1)]).toEqual([
    2,
    { width: 200, height: 400 },
    { width: 400, height: 200 },
  ]);
  const pixels = document.draw(1, 40, 20);
  const at = (x: number, y: number) => [...pixels.subarray((y * 40 + x) * 4, (y * 40 + x) * 4 + 3)];
  expect([at(5, 15), at(35, 15), at(35, 5)]).toEqual([
    [255, 0, 0],
    [0, 0, 255],
    [255, 255, 255],
  ]);
  const [oak, size] = document.textOf(1);
  expect([oak!.text, size!.text]).toEqual(['Oak', 'Größe']);
  expect(oak!.x).toBeCloseTo(0.25, 1);
  expect([oak!.y < 0.25 && oak!.y + oak!.height > 0.24, size!.y > 0.4]).toEqual([true, true]);
});

it('opens a locked document with its password alone, and tells what is wrong with others', async () => {
  const owner = '1d83cf1bf26a2d654ba98da045955d6a532175169da0d7758dc797d64dfcdcdb';
  const user = 'da6b08459280126fa5952f42d134e3bbbb0569d0254c8f318df83fc88789c7de';
  const lock = `/ID[(ship)(ship)]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O<${owner}>/U<${user}>>>`;
  const locked = pdf([page], '', lock);
  expect((await open(locked, 'sail')).pageCount).toBe(1);
  const needsPassword = { code: 4, message: 'The file needs a password.' };
  await expect(open(locked)).rejects.toMatchObject(needsPassword);
  await expect(open(locked, 'oar')).rejects.toMatchObject(needsPassword);
  for (const damaged of ['', 'no PDF'])
    await expect(open(damaged)).rejects.toThrow("The file is damaged, or isn't a PDF.");
});
