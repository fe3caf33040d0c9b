/*
 * Checks how an extension is read from a file name, and which tile label a type and a name get
 * together.
 */
import { expect, test } from 'vitest';
import * as ChatFileKind from './chat_file_kind';

test.each([
  ['report.PDF', 'pdf'],
  ['archive.tar.gz', 'gz'],
  ['README', ''],
  ['name.', ''],
  ['.env', 'env'],
])('the extension of %s is "%s"', (name, extension) => {
  expect(ChatFileKind.extOf(name)).toBe(extension);
});

// Kinds are tried in the order of their table. PDF comes before DOC, so `application/pdf` beats
// `a.docx`; DOC comes before XLS, so the Word type beats `a.csv`.
test.each([
  ['application/pdf', 'scan', 'PDF'],
  [undefined, 'notes.md', 'DOC'],
  ['application/vnd.ms-excel', 'data.bin', 'XLS'],
  [undefined, 'slides.key', 'KEY'],
  [undefined, 'photo.png', 'ZIP'],
  ['application/pdf', 'a.docx', 'PDF'],
  ['Application/MSWord', 'a.csv', 'DOC'],
])('%s named %s gets the tile %s', (mime, name, label) => {
  expect(ChatFileKind.tileLabelOf(mime, name)).toBe(label);
});
