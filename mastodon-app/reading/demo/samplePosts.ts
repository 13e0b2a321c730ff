/** A small picture that needs no server. */
const draw = (colour: string, shape: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 100"><rect width="160" height="100" fill="${colour}"/>${shape}</svg>`)}`;

const HILL = '<path d="M0 80q40-50 80-20t80-10v50H0z" fill="#0b6150"/>';
const SUN = '<circle cx="110" cy="38" r="20" fill="#f2b33d"/>';
const WAVES = '<path d="M0 60q20-12 40 0t40 0 40 0 40 0v40H0z" fill="#2f6fa3"/>';

function createAccount(id: string, username: string, display_name: string, colour: string) {
  const avatar = draw(colour, '<circle cx="80" cy="50" r="26" fill="#fff"/>');
  const url = `https://harbour.example/@${username}`;
  return {
    id,
    username,
    acct: username,
    display_name,
    locked: false,
    bot: false,
    discoverable: true,
    indexable: true,
    group: false,
    created_at: "2023-04-01T00:00:00.000Z",
    note: "",
    url,
    uri: url,
    avatar,
    avatar_static: avatar,
    header: "",
    header_static: "",
    followers_count: 214,
    following_count: 168,
    statuses_count: 902,
    last_status_at: "2026-12-01",
    hide_collections: false,
    noindex: false,
    emojis: [],
    roles: [],
    fields: [],
  };
}

const ANNI = createAccount("1", "anni", "Anni Sund", "#c8553d");
const BAPTISTE = createAccount("2", "baptiste", "Baptiste", "#588157");
const CHIKA = createAccount("3", "chika", "Chika Okafor", "#7b5ea7");

function createPost(id: string, account: ReturnType<typeof createAccount>, text: string, more: object = {}) {
  const url = `${account.url}/${id}`;
  return {
    id,
    created_at: "2026-01-01T12:00:00.000Z",
    in_reply_to_id: null,
    in_reply_to_account_id: null,
    sensitive: false,
    spoiler_text: "",
    visibility: "public",
    language: "en",
    uri: url,
    url,
    replies_count: 2,
    reblogs_count: 5,
    favourites_count: 17,
    quotes_count: 0,
    edited_at: null,
    content: `<p>${text}</p>`,
    reblog: null,
    application: { name: "Web", website: null },
    account,
    media_attachments: [],
    mentions: [],
    tags: [],
    emojis: [],
    card: null,
    poll: null,
    quote: null,
    quote_approval: { automatic: ["public"], manual: [], current_user: "automatic" },
    ...more,
  };
}

function createPicture(id: string, colour: string, shape: string, description: string) {
  const url = draw(colour, shape);
  const size = { width: 1600, height: 1000, aspect: 1.6 };
  return {
    id,
    type: "image",
    url,
    preview_url: url,
    description,
    blurhash: null,
    meta: { original: size, small: size },
  };
}

const LETTERS = createPost("11", CHIKA, "The post office on the island still stamps every letter by hand.");

/** One of each main shape: with a quote, with pictures, with a link, and a reply that quotes. */
export const SAMPLE_POSTS = JSON.stringify([
  createPost("21", ANNI, "I sent myself one, to see it.", {
    quote: { state: "accepted", quoted_status: LETTERS },
  }),
  createPost("22", BAPTISTE, "Four mornings at the same window.", {
    media_attachments: [
      createPicture("1", "#f6d5a8", SUN + HILL, "Sun over a green hill"),
      createPicture("2", "#bcd9ea", WAVES, "Blue waves"),
      createPicture("3", "#e8c1c5", HILL, "The hill at dusk"),
      createPicture("4", "#cfe3d4", SUN + WAVES, "Sun over the sea"),
    ],
  }),
  createPost("23", CHIKA, "Worth a slow read with tea.", {
    card: {
      url: "https://almanac.example/tides",
      title: "How the harbour learnt to read the tides",
      description: "Two hundred years of notebooks, and the people who kept them.",
      type: "link",
      provider_name: "The Almanac",
      author_name: "",
      html: "",
      width: 1600,
      height: 1000,
      image: draw("#bcd9ea", WAVES),
      embed_url: "",
      blurhash: null,
      language: "en",
      published_at: null,
      authors: [],
    },
  }),
  createPost("24", BAPTISTE, "That is the one I meant!", {
    in_reply_to_id: "21",
    in_reply_to_account_id: ANNI.id,
    mentions: [{ id: ANNI.id, username: "anni", acct: "anni", url: ANNI.url }],
    quote: { state: "accepted", quoted_status: LETTERS },
  }),
]);
