/*
 * Registers routes on a service for a sign-in form, a signed XML interface and the download of
 * recordings. The discover page opens a session, and its key then goes into the query and the
 * signature of the questions that follow. The recordings and the valid keys are looked up at each
 * question, so changes made through the returned object count from the next one. A recording's
 * download path exists only once the song has been requested.
 */
import { createHash } from 'node:crypto';
import type { KaraFunPlaces } from '../../src/main/deployment.ts';
import type { Answer, Question } from './exchange.ts';
import type { Service } from './service.ts';

export interface KaraFunRecording {
  readonly id: string;
  readonly title: string;
  readonly artist: string;
  readonly kit: Buffer;
}

export interface KaraFunStandIn {
  readonly places: KaraFunPlaces;
  readonly login: { readonly username: string; readonly password: string };
  /** What lies under this id from now on. */
  replace(recording: KaraFunRecording): void;
  /** All who are signed in have to do it again. */
  forgetSessions(): void;
}

const SIGNING = 'nine char';
const xml = (content: string, status = 200): Answer => ({ status, type: 'application/xml', content });
const html = (content: string): Answer => ({ status: 200, type: 'text/html', content });

/** KaraFun's page, its interface and its recordings. The service needs the usual port: recordings have no other. */
export function answerAsKaraFun(service: Service, recordings: readonly KaraFunRecording[]): KaraFunStandIn {
  const { origin, address } = service;
  const sessions = new Set<string>();
  const found = new Map(recordings.map((recording) => [recording.id, recording]));
  // Quotes, a space and a closing script tag would break code that puts the password into a page
  // or a form without escaping it.
  const login = { username: 'ana@example.com', password: 'pa "ss" </script>' };
  let signIns = 0;

  /** Only what is signed as it is sent is answered. */
  const inSession = (answer: (search: URLSearchParams) => string) => (question: Question) => {
    const { path, search, headers } = question;
    const key = search.get('sk') ?? '';
    const time = headers['x-request-timestamp'];
    // The search parameters are already decoded, so the values are encoded anew, in the order in
    // which they came. Both `query=a+b` and `query=a%20b` are therefore checked as `query=a%20b`.
    const query = [...search].map(([name, value]) => `${name}=${strictly(value)}`).join('&');
    // A missing timestamp becomes an empty part between two bars.
    const signed = createHash('sha256').update([SIGNING, `${origin}${path}?${query}`, time, key].join('|'));
    // A right signature is not enough: once the sessions are forgotten, the same key gets a 401.
    const isOurs = headers['x-request-signature'] === signed.digest('hex') && sessions.has(key);
    return isOurs ? xml(`<reply status="ok">${answer(search)}</reply>`) : xml('', 401);
  };

  service.answer('/my/login.html', html(LOGIN_PAGE));
  service.answer('/my/loginv.html', ({ body }) => {
    const fields = new URLSearchParams(body);
    const isRight = fields.get('frm_login') === login.username && fields.get('frm_password') === login.password;
    // Right and wrong logins both get a 302, and only the location tells them apart.
    return { status: 302, type: '', content: '', headers: { location: isRight ? '/my/' : '/my/login.html' } };
  });
  service.answer('/my/', html('<title>My account</title>'));
  service.answer(
    '/web/discover/',
    html(`<script>fetch('/session/open?client=12&login=ana').then((reply) => reply.text())</script>`),
  );
  service.answer('/session/open', () => {
    signIns += 1;
    // The counter is not reset when sessions are forgotten, so an old key never becomes valid
    // again.
    sessions.add(`session-${signIns}`);
    return xml(`<reply status="ok"><session key="session-${signIns}"/></reply>`);
  });
  service.answer(
    '/session/info',
    inSession(() => ''),
  );
  service.answer(
    '/search/top',
    inSession((search) => {
      // An empty query matches every title, because each text includes the empty one.
      const words = search.get('query')?.toLowerCase() ?? '';
      const matches = [...found.values()].filter(({ title }) => title.toLowerCase().includes(words));
      return `<list>${matches.map(({ id }) => `<song id="${id}"/>`).join('')}</list>`;
    }),
  );
  // Takes several ids separated by commas. Unknown ones vanish in `flatMap`: of "1,9" with only 1
  // known, one song comes back.
  service.answer(
    '/song/info',
    inSession((search) =>
      (search.get('song') ?? '')
        .split(',')
        .flatMap((id) => found.get(id) ?? [])
        .map(
          ({ id, title, artist }) =>
            `<song id="${id}" explicit="0"><title>${title}</title><artist>${artist}</artist></song>`,
        )
        .join(''),
    ),
  );
  service.answer(
    '/song/request',
    inSession((search) => {
      // An unknown song is no error here: it yields an empty id and a kit of 0 bytes.
      const { id = '', kit = Buffer.alloc(0) } = found.get(search.get('song') ?? '') ?? {};
      // The path is filled from the same buffer as the checksum and the size below, so the three
      // agree. After a replacement, the path keeps the old bytes until the song is requested
      // again.
      service.answer(`/kits/${id}.kit`, { status: 200, type: 'application/octet-stream', content: kit });
      const md5 = createHash('md5').update(kit).digest('hex');
      return `<song id="${id}" md5="${md5}" filesize="${kit.length}"><stream>${origin}/kits/${id}.kit</stream></song>`;
    }),
  );
  return {
    places: {
      webOrigin: origin,
      apiOrigin: origin,
      signingConstant: SIGNING,
      mediaDomains: [address, 'a.example', 'b.example'],
    },
    login,
    replace: (recording) => void found.set(recording.id, recording),
    forgetSessions: () => sessions.clear(),
  };
}

/**
 * `encodeURIComponent` leaves these five characters as they are, but the signature needs them
 * encoded too: "(" becomes "%28".
 */
const strictly = (value: string) =>
  encodeURIComponent(value).replace(
    /[!'()*]/g,
    (character) => `%${character.charCodeAt(0).toString(16).toUpperCase()}`,
  );

/** As soon as somebody has filled it, he presses the button. */
const LOGIN_PAGE = `<form id="frm_login" name="signform" method="post" action="/my/loginv.html?lang=en">
  <input name="frm_login"><input name="frm_password" type="password"><button>Sign in</button></form>
<script>
  const form = document.querySelector('form');
  const fields = [...form.querySelectorAll('input')];
  const waiting = setInterval(() => {
    if (fields.some(({ value }) => value === '')) return;
    clearInterval(waiting);
    form.querySelector('button').click();
  }, 50);
</script>`;
