/*
 * Checks how a deployment file is read, by writing real files into temporary folders. One test
 * covers absent and accepted values, the other a list of contents that must each be refused with
 * the full sentence.
 */
import { generateKeyPairSync, type KeyObject } from 'node:crypto';
import { mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readDeployment, releasePage } from './deployment.ts';

/**
 * Every known name with null, compared strictly: a value newly added to the deployment has to be
 * added here, too.
 */
const NONE = {
  website: null,
  publisherTown: null,
  releaseOrigin: null,
  releaseKey: null,
  relayOrigin: null,
  screenViewerOrigin: null,
  catalogOrigin: null,
  ytDlp: null,
  karaFun: null,
  partyTyme: null,
  partyTymeCatalogOrigin: null,
  sunfly: null,
  stingrayOrigin: null,
  karaokeOnDemandPage: null,
};

function read(content: string | null) {
  // `using` removes the folder when the function ends, even if reading throws. Null writes no file
  // at all.
  using folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-resources-'));
  if (content !== null) writeFileSync(join(folder.path, 'deployment.json'), content);
  return readDeployment(folder.path);
}
const pemOf = (key: KeyObject) => key.export({ type: 'spki', format: 'pem' });

test('what the file does not name is absent, and so is all of it without a file', () => {
  expect(read(null)).toEqual(NONE);
  // A freshly made key, since the reader parses the PEM and accepts only Ed25519.
  const releaseKey = pemOf(generateKeyPairSync('ed25519').publicKey);
  const deployment = read(
    JSON.stringify({
      website: 'https://karaoke.example',
      releaseOrigin: 'https://get.karaoke.example:8443',
      releaseKey,
      sunfly: { storeOrigin: 'https://store.example' },
    }),
  );
  // The website comes back normalized with a slash, whereas an origin stays exactly as given.
  expect(deployment).toEqual({
    ...NONE,
    website: 'https://karaoke.example/',
    releaseOrigin: 'https://get.karaoke.example:8443',
    releaseKey,
    sunfly: { storeOrigin: 'https://store.example', apiOrigin: null },
  });
  expect([releasePage(read(null)), releasePage(deployment)]).toEqual([
    null,
    'https://get.karaoke.example:8443/melvane/',
  ]);
});

// Each case breaks one rule. A null website is invalid, not absent; a trailing slash or a user
// name makes the relay address differ from its origin. The empty `assetOrigins` is acceptable, so
// there the digest "?" causes the refusal.
test.each([
  '',
  '[]',
  '{"webside":"https://karaoke.example"}',
  '{"website":null}',
  '{"website":"http://karaoke.example"}',
  '{"relayOrigin":"https://relay.example/"}',
  '{"relayOrigin":"https://ana@relay.example"}',
  '{"ytDlp":{"origin":"https://get.example","assetOrigins":["http://files.example"],"builds":{}}}',
  '{"ytDlp":{"origin":"https://get.example","assetOrigins":[],"builds":{"stable":{"bytes":1,"sha256":"?"}}}}',
  JSON.stringify({ releaseKey: pemOf(generateKeyPairSync('rsa', { modulusLength: 1024 }).publicKey) }),
])('%s is refused', (content) => {
  expect(() => read(content)).toThrow(/^Could not read .*deployment\.json: .* Reinstall the application\.$/);
});
