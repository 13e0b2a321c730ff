/** A post of the seed. `hours` is its age at the start; `answers`, `quotes` and `boosts` name others by their `id`. */
export interface SeedPost {
  by: string;
  /**
   * Bigger means older, and fractions are allowed: 0.4 is 24 minutes before the start. An answer
   * needs a smaller number than the post it answers, or it would come before it: `engine` has 230
   * and its answer 228.
   */
  hours: number;
  /**
   * The current wording, with markup still in it as plain characters: hashtags, mentions,
   * `:snail:` codes, fenced code and TeX. Backslashes are doubled because these are string
   * literals, so "\\pi" holds a single one. It is required, so entries that only boost carry an
   * empty string.
   */
  text: string;
  /** In place of what the text would give, from software with markup of its own. */
  html?: string;
  /**
   * Needed only where something has to point at the post: the first four parts of the horn thread
   * have one, the fifth does not. It must be unique across `posts` and `rarePosts` together,
   * because entries there name `opened`, `hal1`, `mirrors`, `map` and `storm` from here. It is a
   * plain string, so a misspelt reference still compiles.
   */
  id?: string;
  answers?: string;
  /**
   * The quoted post may itself quote, so following this can take several steps: Mei's post names
   * `chain3`, then come `chain2`, `chain1` and finally `map`, which quotes nothing. A cycle would
   * compile, so keep such chains ending.
   */
  quotes?: string;
  /**
   * Means something only beside `quotes`. Left out for an ordinary quote such as `boxtwelve`; the
   * three values cover quotes that are not in force, and `rarePosts` has one entry for each of
   * them.
   */
  quoteState?: "pending" | "rejected" | "revoked";
  /**
   * Turns the entry into a boost: `text` is then empty, and `hours` is the age of the boost, not
   * of the post. Priya boosts `snails` at 95 hours, although that post is 188 hours old.
   */
  boosts?: string;
  /**
   * Words to show ahead of the post. Independent of `isSensitive`: `spoiler` has a warning and no
   * flag, while Brook's breakfast has both.
   */
  warning?: string;
  visibility?: "public" | "unlisted" | "private" | "direct";
  /**
   * A two-letter code such as "ja" or "cy". Posts wholly in English leave it out. It does not
   * promise that the whole text is in that language: `opened` is "ja" and ends with an English
   * sentence.
   */
  language?: string;
  /**
   * Width comes before height, so 1200, 900 is landscape and 900, 1200 portrait. `scene` names a
   * motif, not one file: `rye` uses "bread" twice, at 1200 by 800 and 800 by 800. The last place
   * cannot be skipped; a picture without a description says null, as Mei's folded map does.
   */
  pictures?: [scene: string, width: number, height: number, alt: string | null][];
  /**
   * Holds a description in words, "Somebody climbs a hill", and not a file name; only `far`
   * carries one of those.
   */
  film?: string;
  /**
   * Also a description, not a file. Kept apart from `film` so that a silent loop and a real video
   * can be told from each other.
   */
  gif?: string;
  /**
   * A description once more, here of something to hear, so there is no size or scene to give.
   */
  sound?: string;
  /** A file that other servers leave where it is. */
  far?: [file: string, description: string];
  /**
   * Marks the content itself and works without pictures too: `comma` sets it on a post that has a
   * poll and no media.
   */
  isSensitive?: boolean;
  /**
   * `options` and `votes` belong together by position, and the type does not check that they are
   * equally long. In `harbourpoll` the third option, "The Glove", has 511 of 1058 votes, about 48
   * percent. With `isMultiple` the sum counts choices, not people: 949 in `umbrellas`. `hours`
   * belongs to the poll and is not the age of the post: `umbrellas` has 24 here and 140 above.
   * With `hidesTotals` the votes are still filled in, so whatever shows the poll has to hold them
   * back.
   */
  poll?: { options: string[]; hours: number; votes: number[]; isMultiple?: boolean; hidesTotals?: boolean };
  /**
   * The preview card is written out by hand and not derived from `text`. Amara's story about the
   * pier has a card although no address stands in its text.
   */
  link?: {
    /**
     * May differ from an address in `text`: Wanda's post spells out a very long one, while its
     * card leads to a shorter one.
     */
    url: string;
    title: string;
    description: string;
    /**
     * Picks the picture of the card from the same names as `pictures`. "Storm notes" has none, so
     * a card must also work without a picture.
     */
    scene?: string;
    /**
     * An account name in the form of `by`, for a page whose writer has an account. It need not be
     * there even when the page has a title and a picture.
     */
    author?: string;
    /**
     * Says that the linked page is a video, as with the fern. The post itself has no media then,
     * unlike one with `film`.
     */
    video?: boolean;
  };
  /**
   * Earlier wordings, oldest first, without the current one, which stays in `text`. `mirrors`
   * lists two, so it has three versions: "in the lighthouse.", then "the only room.", then "the
   * only dry room." `snails` went from 211 to 212 in one step.
   */
  edits?: string[];
  /**
   * A bare count that names nobody. When it is left out the value is undefined, and adding that to
   * a number gives NaN, so sums need a fallback to 0.
   */
  favourites?: number;
  /**
   * A count without accounts behind it, unlike entries with `boosts`, which say who boosted and
   * when. A post can have both: `storm` has 401 here, and Ilse and Oda boost it in entries of
   * their own.
   */
  boostsFar?: number;
  /**
   * Set on one post, `pin`. At 236 hours it is the oldest in both arrays, so sorting newest first
   * by age alone would put it last.
   */
  isPinned?: boolean;
}

/**
 * Runs strictly from oldest to newest, from 236 hours down to 0.4, so a new post belongs where its
 * age puts it. References go by `id` and not by position, which means that inserting or moving an
 * entry breaks none of them, but renaming an `id` does.
 */
export const posts: SeedPost[] = [
  {
    by: "oda",
    hours: 236,
    id: "pin",
    isPinned: true,
    text: "New here? I run the harbour archive. On weekdays I post one old map, on Sundays one old mistake. #archives",
    favourites: 61,
    boostsFar: 14,
  },
  {
    by: "ilse",
    hours: 230,
    id: "engine",
    text: "Engine two coughed all morning. Turned out to be a glove. Not mine. Not anyone's.",
    favourites: 132,
    boostsFar: 31,
  },
  { by: "tomas", hours: 228, answers: "engine", text: "@ilse A glove with ambitions." },
  {
    by: "kenji",
    hours: 225,
    id: "kiln",
    language: "ja",
    text: "窯の温度がようやく下がった。明日の朝に開けます。割れていませんように。 #器",
    pictures: [["pots", 1200, 900, "棚に並ぶ素焼きの器"]],
    favourites: 88,
  },
  {
    by: "nadia",
    hours: 220,
    text: "Laundry forecast: out by nine, in by two. After that you are on your own. #weather",
    favourites: 240,
    boostsFar: 55,
  },
  {
    by: "reem",
    hours: 215,
    language: "ar",
    text: "هذا الدرج بُني لأقدام أصغر من أقدامنا. قِسْته اليوم، وسأرسمه غداً.\n\n#عمارة",
    pictures: [["tiles", 900, 1200, "درج حجري قديم"]],
    favourites: 71,
  },
  {
    by: "lukas",
    hours: 210,
    id: "gear",
    language: "de",
    text: "Das Zahnrad von 1911 läuft wieder. Es klingt wie jemand, der recht behalten hat. #mühle",
    favourites: 39,
    boostsFar: 8,
  },
  {
    by: "amara",
    hours: 205,
    id: "ferrystory",
    text: "Three years ago the ferry company said the north pier would close. It did not. I asked everybody why, and got nine different answers.",
    link: {
      url: "https://tidepost.example/stories/north-pier",
      title: "The pier that would not close",
      description:
        "Nine people, nine reasons, one timetable. A reconstruction of the spring in which nothing happened.",
      scene: "sea",
      author: "amara",
    },
    favourites: 510,
    boostsFar: 202,
  },
  {
    by: "oda",
    hours: 204,
    id: "boxtwelve",
    quotes: "ferrystory",
    text: "Reason four is in my archive, by the way. Box 12, under the sandwich.",
    favourites: 77,
  },
  {
    by: "hal",
    hours: 203,
    answers: "ferrystory",
    text: "@amara “Reconstruction of the spring” is either lovely or a typo. Keep it.",
  },
  {
    by: "otto",
    hours: 200,
    text: "Found a stick. Returned the stick. It came back. Incredible.",
    favourites: 1204,
    boostsFar: 310,
  },
  {
    by: "sunny",
    hours: 196,
    id: "rye",
    text: "Rye bread for people who gave up on rye bread:\n\n1. More water than you dare.\n2. Less kneading than you like.\n3. Wait. No, longer.\n\n#baking",
    pictures: [
      ["bread", 1200, 800, "A dark loaf, cut open, steam above it"],
      ["bread", 800, 800, "The same loaf from below"],
    ],
    favourites: 320,
    boostsFar: 120,
  },
  { by: "jonas", hours: 195, answers: "rye", text: "@sunny Step three is where I lose everybody." },
  { by: "bakers", hours: 194, text: "", boosts: "rye" },
  {
    by: "priya",
    hours: 190,
    text: "Seminar question of the day: is a roof a garden that gave up, or one that started?",
    visibility: "private",
    favourites: 9,
  },
  {
    by: "rosa",
    hours: 188,
    id: "snails",
    text: "Snail census, day 40: 212. One was counted twice. It looked proud. :snail:",
    favourites: 97,
    boostsFar: 12,
    edits: ["Snail census, day 40: 211. One was counted twice. :snail:"],
  },
  {
    by: "ferrytimes",
    hours: 180,
    text: "North pier: 06:10, 07:40, 09:10, 12:00, 15:30, 18:00.\nSouth pier: 06:40, 08:10, 12:30, 16:00.",
  },
  { by: "tidewatch", hours: 178, text: "High water 04:12, 3.9 m. Low water 10:31, 0.8 m." },
  {
    by: "greta",
    hours: 176,
    id: "rules",
    text: "Reminder from your moderators: reporting something is not telling on somebody. It is telling us where to look.",
    favourites: 204,
    boostsFar: 40,
  },
  {
    by: "mei",
    hours: 170,
    text: "I folded the quarry map into a boat. It floats. The quarry does not.",
    pictures: [["town", 1000, 700, null]],
    favourites: 44,
  },
  {
    by: "elif",
    hours: 166,
    language: "tr",
    text: "Bugün bir çamaşır talimatını çevirdim: “Gölgede kurutunuz.” Şiir gibi.",
    favourites: 58,
  },
  {
    by: "pepe",
    hours: 160,
    id: "lamps",
    language: "es",
    text: "Cuatro faroles, cuatro noches. El tercero siempre tarda más.\n\n#faroles #noche",
    pictures: [
      ["night", 1200, 800, "Un farol encendido junto al puerto"],
      ["night", 800, 1200, "Un farol apagado"],
      ["town", 1200, 800, "Una calle con tres faroles"],
      ["sea", 1200, 800, "Luces en el agua"],
    ],
    favourites: 410,
    boostsFar: 93,
  },
  {
    by: "yusuf",
    hours: 156,
    text: "The 1962 set picks up three stations and one of my neighbours.",
    sound: "A short melody from an old radio",
    favourites: 66,
  },
  {
    by: "ilse",
    hours: 150,
    id: "harbourpoll",
    text: "The new ferry needs a name. The committee wants suggestions from “the public”. That is you.",
    poll: {
      options: ["Kittiwake", "Second Breakfast", "The Glove", "Boat"],
      hours: 240,
      votes: [120, 340, 511, 87],
    },
    favourites: 150,
    boostsFar: 61,
  },
  { by: "tomas", hours: 149, answers: "harbourpoll", text: "@ilse The Glove. It wrote itself." },
  {
    by: "nadia",
    hours: 140,
    id: "umbrellas",
    text: "Which of these do you own? Asking for a forecast.",
    poll: {
      options: ["Umbrella", "Rubber boots", "A second umbrella", "Optimism"],
      hours: 24,
      votes: [402, 280, 190, 77],
      isMultiple: true,
    },
    favourites: 33,
  },
  {
    by: "kenji",
    hours: 134,
    id: "opened",
    language: "ja",
    text: "開けました。二つ割れて、ひとつは思ったより良い。 The third one from the left is staying with me.",
    pictures: [["pots", 1200, 800, "窯から出したばかりの器"]],
    favourites: 230,
    boostsFar: 20,
  },
  {
    by: "oda",
    hours: 133,
    answers: "opened",
    text: "@kenji The crack on that one looks like our coastline.",
  },
  { by: "kenji", hours: 132, answers: "opened", text: "@oda Then it was never mine." },
  {
    by: "wanda",
    hours: 128,
    language: "pl",
    text: "Dzisiaj w zielniku: liść, którego nikt nie zamówił.",
    favourites: 21,
  },
  { by: "sam", hours: 120, text: "is it still a walk if the tram does most of it", favourites: 18 },
  {
    by: "amara",
    hours: 118,
    id: "spoiler",
    warning: "Ending of the ferry series",
    text: "The captain knew. She had the key the whole time, and the last episode starts with her putting it back.",
    favourites: 48,
  },
  {
    by: "brook",
    hours: 112,
    warning: "Food",
    text: "Breakfast on the night train: one egg, two views.",
    pictures: [["hills", 1200, 675, "Hills at dawn from a train window"]],
    isSensitive: true,
    favourites: 27,
  },
  {
    by: "oda",
    hours: 104,
    id: "map",
    text: "Map of the week: 1874, drawn by somebody who had clearly never been here. The church stands in the sea, which, to be fair, it later did.\n\n#archives #harbour",
    pictures: [["town", 1400, 1000, "An old map of a harbour town with a church drawn in the water"]],
    favourites: 188,
    boostsFar: 44,
  },
  {
    by: "reem",
    hours: 103,
    answers: "map",
    text: "@oda I can tell you why. The surveyor mirrored the plate.",
  },
  {
    by: "oda",
    hours: 102,
    answers: "map",
    text: "@reem You have just solved a forty-year-old argument between two men who no longer speak.",
  },
  {
    by: "noor",
    hours: 96,
    text: "Today I learned that moss has no roots and is fine.",
    boostsFar: 19,
    favourites: 140,
  },
  { by: "priya", hours: 95, text: "", boosts: "snails" },
  {
    by: "ilse",
    hours: 90,
    text: "Code of the day, for whoever asked how the horn works:\n\n```\nif (fog) honk();\nelse wait(60);\n```\n\nThat is all of it.",
    favourites: 301,
    boostsFar: 77,
  },
  {
    by: "hal",
    hours: 84,
    id: "hal1",
    text: "A sentence should end before its reader does.",
    favourites: 610,
    boostsFar: 188,
  },
  {
    by: "otto",
    hours: 80,
    id: "film",
    text: "Hill. I went up it.",
    film: "Somebody climbs a hill",
    favourites: 900,
    boostsFar: 120,
  },
  {
    by: "lukas",
    hours: 76,
    language: "de",
    text: "Frage an die Runde: Wie viel Wasser verträgt ein Roggenteig, bevor er beleidigt ist? @sunny",
    favourites: 12,
  },
  {
    by: "amara",
    hours: 70,
    text: "A long read for a short ferry ride.",
    link: {
      url: "https://longwave.example/archive/1874",
      title: "Who drew the church into the sea?",
      description: "On maps that were wrong first and right later.",
      scene: "town",
    },
    favourites: 92,
    boostsFar: 34,
  },
  {
    by: "tomas",
    hours: 64,
    text: "What a fern does in a year, in forty seconds.",
    link: {
      url: "https://films.example/watch/fern",
      title: "Fern, one year",
      description: "Time lapse from the observatory garden.",
      scene: "hills",
      video: true,
    },
    favourites: 83,
  },
  {
    by: "greta",
    hours: 60,
    text: "We have silenced one account that sold sunglasses to people in the rain.",
    favourites: 402,
    boostsFar: 30,
  },
  {
    by: "sunny",
    hours: 54,
    text: "Night shift. The mixer hums in B flat. So do I. :blobtea:",
    visibility: "unlisted",
    favourites: 71,
  },
  {
    by: "elif",
    hours: 50,
    quotes: "lamps",
    text: "“El tercero siempre tarda más.” I have been translating this line for an hour.",
    favourites: 45,
  },
  {
    by: "oda",
    hours: 48,
    id: "mirrors",
    text: "If you have ever wondered why this server has a lamp for a logo: the first machine stood in the lighthouse, because that was the only dry room. :lighthouse:",
    favourites: 260,
    boostsFar: 58,
    edits: [
      "If you have ever wondered why this server has a lamp for a logo: the first machine stood in the lighthouse.",
      "If you have ever wondered why this server has a lamp for a logo: the first machine stood in the lighthouse, because that was the only room.",
    ],
  },
  {
    by: "mei",
    hours: 42,
    text: "Euler on a tile in the quarry office: \\(e^{i\\pi} + 1 = 0\\). Somebody has ticked it off.",
    favourites: 89,
  },
  {
    by: "rosa",
    hours: 36,
    text: "Day 46: 219. Rain helps. Rain always helps. :snail::snail:",
    favourites: 54,
  },
  {
    by: "nadia",
    hours: 30,
    id: "storm",
    text: "Storm from the west tonight. Bring in: laundry, chairs, cats, opinions. #weather #harbour",
    favourites: 712,
    boostsFar: 401,
  },
  { by: "ilse", hours: 29, text: "", boosts: "storm" },
  { by: "ferrytimes", hours: 28, text: "North pier: no ferries after 18:00 today because of wind. #harbour" },
  {
    by: "amara",
    hours: 26,
    id: "night",
    text: "Tonight I am at the harbour with a notebook in a plastic bag. Ask me things; I will answer between gusts.",
    favourites: 340,
    boostsFar: 52,
  },
  { by: "kenji", hours: 22, language: "ja", text: "嵐の夜は、土がよくしゃべる。", favourites: 61 },
  {
    by: "jonas",
    hours: 20,
    text: "Bicycle in a tree. Not mine. Mine is in another tree.",
    pictures: [["hills", 900, 900, "A tree with something in it"]],
    favourites: 223,
    boostsFar: 61,
  },
  {
    by: "oda",
    hours: 18,
    id: "dry",
    text: "The archive is dry. I repeat: the archive is dry. Box 12 got a blanket.",
    favourites: 310,
    boostsFar: 21,
  },
  { by: "tidewatch", hours: 16, text: "High water 03:02, 4.6 m. That is a lot." },
  {
    by: "reem",
    hours: 14,
    text: "The old stairs held. The new ones have opinions now.\n\nالدرج القديم صمد.",
    language: "ar",
    favourites: 99,
  },
  {
    by: "wanda",
    hours: 12,
    text: "https://longwave.example/archive/a-very-long-address-that-nobody-will-ever-type/2026/12/storm-notes-part-one",
    link: {
      url: "https://longwave.example/archive/storm",
      title: "Storm notes",
      description: "Written by hand, then typed by somebody patient.",
    },
    favourites: 8,
  },
  {
    by: "otto",
    hours: 9,
    text: "Everything smells new. Best day.",
    gif: "A dog's view of a beach",
    favourites: 1500,
    boostsFar: 220,
  },
  {
    by: "hal",
    hours: 7,
    text: "“Less than” for what flows, “fewer” for what you can count. Sandbags: fewer. Sand: less. Sleep: neither.",
    favourites: 180,
    boostsFar: 44,
  },
  {
    by: "sunny",
    hours: 5,
    text: "Forty loaves for the harbour crew. Come and get one; bring a bag and a story. #baking #harbour",
    pictures: [["bread", 1200, 800, "Forty loaves on a long table"]],
    favourites: 460,
    boostsFar: 130,
  },
  {
    by: "tomas",
    hours: 3,
    text: "The ferns are fine. The ferns are always fine. I was worried about the ferns.",
    favourites: 77,
  },
  { by: "nadia", hours: 2, text: "Laundry forecast: yes.", favourites: 830, boostsFar: 210 },
  {
    by: "ilse",
    hours: 1,
    id: "running",
    text: "Both engines running. At once. Nobody touch anything.",
    favourites: 290,
    boostsFar: 35,
  },
  {
    by: "amara",
    hours: 0.4,
    text: "@oda The archive would not have a photograph of the pier in a storm, would it? Asking for page three.",
    visibility: "public",
  },
];
