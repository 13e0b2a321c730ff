/**
 * The global patterns remember where they stopped: use them with `matchAll` and `replace` only. `test` and `exec`
 * would answer wrongly every other time.
 */

/** The rest of a sentence that goes on without a space, up to its next one or its next mark, as far as one looks. */
const REST_OF_SENTENCE = String.raw`[^\s/?#.。、，]{0,60}(?:[\s。、，]|$)`;
/** The end of a path with Japanese particles behind it, as in "/123です"; names in addresses begin after a slash. */
const END_IN_WORD = String.raw`[a-z\d][\u3041-\u3096]${REST_OF_SENTENCE}`;
/** A host with the rest of a word behind it, as in "example.comを" and "example.com에서" */
const HOST_IN_WORD = String.raw`(?:[a-z\d-]+\.)+[a-z]{2,}(?=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]${REST_OF_SENTENCE})`;
const LINK_CHARACTER = String.raw`(?!${END_IN_WORD})[\w\p{L}\p{N}\p{M}&.\-/?=#@%+_:!~*()]`;
const HOST_CHARACTERS = `(?:(?![/?#])${LINK_CHARACTER})+`;
const PATH_CHARACTERS = `(?:${LINK_CHARACTER})+`;
/** Part of a path only within it, as in "Washington,_D.C.", not before the next link nor in "https://x.example's". */
const LINK_JOINT = String.raw`(?!'s\b|.(?:nostr:|\w+://))[,;'$](?=[\w%+/\-])`;
/** The last joint may stand before the address's very last character, as in "/thread,1234,5". */
const LINK_PATH = String.raw`(?=[/?#])${PATH_CHARACTERS}(?:${LINK_JOINT}${PATH_CHARACTERS})*(?:${LINK_JOINT}(?=\w))?`;
const LINK_BODY = `${HOST_CHARACTERS}(?:${LINK_PATH})?`;
/** Without the punctuation that ends a sentence. */
const LINK_END = String.raw`[\w\p{L}\p{N}\p{M}&\-/=#@%+~*)]`;

export const URL_REGEX = new RegExp(`https?://(?:${HOST_IN_WORD}|${LINK_BODY}${LINK_END})`, "giu");
export const WS_URL_REGEX = new RegExp(`wss?://${LINK_BODY}${LINK_END}`, "giu");

/** A whole text. */
export const EMAIL_REGEX = /^[a-zA-Z0-9._%+-]+@[a-zA-Z0-9.-]+\.[a-zA-Z]{2,}$/;

export const EMOJI_SHORT_CODE_REGEX = /:[a-zA-Z0-9_-]+:/g;

/** Captures the code. */
export const EMBEDDED_EVENT_REGEX = /nostr:(note1[a-z0-9]{58}|nevent1[a-z0-9]+|naddr1[a-z0-9]+)/g;
/** Captures the code. */
export const EMBEDDED_MENTION_REGEX = /nostr:(npub1[a-z0-9]{58}|nprofile1[a-z0-9]+)/g;

/** Codes without "nostr:" before them; whether they can be decoded is another question. */
export const BARE_EVENT_REGEX = /(?:nevent1|note1|naddr1)[02-9ac-hj-np-z]{20,}/g;
/** Many write "@" before them, which a name brings along. */
export const BARE_MENTION_REGEX = /[@＠]?(?:npub1|nprofile1)[02-9ac-hj-np-z]{20,}/g;

const HASHTAG_LETTERS = String.raw`[\p{L}\p{N}\p{M}_]+`;
/** The name of a hashtag. Persian and Indian words have invisible joiners between their letters. */
export const HASHTAG_NAME = String.raw`${HASHTAG_LETTERS}(?:[\u200c\u200d]${HASHTAG_LETTERS})*`;
/** Japanese keyboards write the wide sign. */
export const HASHTAG_REGEX = new RegExp(`[#＃]${HASHTAG_NAME}`, "gu");

/** Captures the network, the amount with its multiplier, and the data part. */
export const LN_INVOICE_REGEX = /ln(bc|tb|bcrt)([0-9]+[munp]?)?1([02-9ac-hj-np-z]+)/g;

/** One code point a match, so joiners and variation selectors match by themselves. */
export const EMOJI_REGEX =
  // biome-ignore lint/suspicious/noMisleadingCharacterClass: single code points are what is looked for
  /[\u{1F600}-\u{1F64F}\u{1F300}-\u{1F5FF}\u{1F680}-\u{1F6FF}\u{1F1E0}-\u{1F1FF}\u{2600}-\u{26FF}\u{2700}-\u{27BF}\u{1F900}-\u{1F9FF}\u{1FA70}-\u{1FAFF}\u{1F004}\u{1F0CF}\u{1F18E}\u{3030}\u{2B50}\u{2B55}\u{2934}-\u{2935}\u{2B05}-\u{2B07}\u{2B1B}-\u{2B1C}\u{3297}\u{3299}\u{303D}\u{00A9}\u{00AE}\u{2122}\u{23E9}-\u{23EF}\u{23F0}\u{23F3}\u{FE00}-\u{FE0F}\u{200D}]/gu;

/** A whole address, as the next one: an archive's has the archived one within it. */
export const YOUTUBE_URL_REGEX =
  /^https?:\/\/(?:(?:www\.|m\.)?youtube\.com\/(?:watch\?[^#\s]*|(?:embed|shorts|live)\/[\w-]+)|youtu\.be\/[\w-]+)(?:\?[^#\s]*)?(?:#\S*)?/i;

/** Captures the host, the user name and the id of the post. */
export const X_URL_REGEX =
  /^https?:\/\/(?:www\.)?(twitter\.com|x\.com)\/(?:#!\/)?(\w+)\/status(?:es)?\/(\d+)(?:[?#].*)?/i;
