/*
 * Supplies a second array of `SeedPost` literals; nothing is computed. Its entries are linked by
 * `id`, and some links lead into `posts`: `opened`, `hal1`, `mirrors`, `map` and `storm` are named
 * here and defined there, so both arrays have to be resolved as one set. Related entries stand
 * together, such as a thread, a chain of quotes or a private conversation, and not in order of
 * age: 171.1 hours is followed by 199, and 8 by 13. Whatever needs a timeline must therefore sort
 * by `hours`. The import is for the type alone and loads nothing at run time.
 */
import type { SeedPost } from "./posts.ts";

/**
 * Eight paragraphs for one post by Jonas, far beyond the 500 characters that Mastodon allows by
 * default, so a screen has to cope with a text that does not fit. In a template literal the line
 * breaks are part of the string: each blank line becomes "\n\n", the same paragraph break that
 * other entries write as an escape. Indenting these lines to match the code would put the spaces
 * into the post. The closing backtick follows the last hashtag directly, so the text ends without
 * a line break.
 */
const RYE = `The question was how our great-grandmother kept a rye starter alive through eleven moves. Nobody had written it down. So I asked everybody who had ever stood in her kitchen, and this is what is left.

She never fed it by the clock. She fed it when it “looked at her”. My aunt says that this means: when the top had just begun to sink. I tried it for a month with a camera, and my aunt is right within ten minutes.

She moved it in a linen bag, dried and crumbled, sewn into the lining of a coat. The coat is in the museum of the next town. I have written to them. They were polite, and a little alarmed.

She used the water in which she had boiled potatoes. In the old oven book there is a drawing of a potato with a crown. For years we thought that a child had drawn it.

She did not share it with people who whistled. Nobody knows why. My uncle whistles, and bakes with bought yeast to this day.

On the day on which she could no longer stand, she had the jar brought to her bed, put a finger into it, tasted, and said: “Salt.” It had never had salt. We have put salt in it since, a little, on Sundays.

If you live nearby, bring a jar. If you live far away, I can dry some and send it in an envelope, the way in which it has always travelled. It has crossed four borders and never once been asked for its papers.

I will post the whole list of moves tomorrow, with the years. There are two gaps in it, 1919 and 1951. If your family baked dark bread on this coast and remembers a woman with a coat that smelled of sour apples, please write to me. #rye #baking`;

/** Things that seldom come together in one post, for the screens that have to show them. */
export const rarePosts: SeedPost[] = [
  {
    by: "ilse",
    hours: 171.5,
    id: "horn1",
    text: "How a fog horn works, for everybody who has asked this week. A thread in five parts, because the horn has five. 1/5",
    favourites: 212,
    boostsFar: 61,
  },
  {
    by: "ilse",
    hours: 171.4,
    id: "horn2",
    answers: "horn1",
    text: "First there is air. A great deal of it, in a tank that is older than the captain. 2/5",
  },
  {
    by: "ilse",
    hours: 171.3,
    id: "horn3",
    answers: "horn2",
    text: "The air goes through a plate that shivers. This is the part that you hear in your stomach. 3/5",
    pictures: [["sea", 1200, 800, "A red horn above a wet deck"]],
  },
  {
    by: "ilse",
    hours: 171.2,
    id: "horn4",
    answers: "horn3",
    text: "Then comes the trumpet. It does nothing but be long. We can learn from it. 4/5",
  },
  {
    by: "ilse",
    hours: 171.1,
    answers: "horn4",
    text: "And in the end somebody hears it and turns left. That is the fifth part, and it is you. 5/5",
    favourites: 340,
  },
  { by: "jonas", hours: 199, text: RYE, favourites: 61, boostsFar: 33 },
  {
    by: "lukas",
    hours: 137,
    language: "de",
    text: "Öffnungszeiten der Mühle",
    html: `<h3>Öffnungszeiten der Mühle</h3><ul><li>Dienstag, <em>bei Wind</em></li><li>Samstag, <strong>immer</strong><ul><li>außer im Februar</li></ul></li></ul><blockquote><p>Mehl ist Geduld in Säcken.</p></blockquote><pre><code class="language-sh">mahlen --fein roggen</code></pre><p>Mehr unter <a href="https://muehle.example/">muehle.example</a></p>`,
    favourites: 22,
  },
  {
    by: "yusuf",
    hours: 126,
    text: "Everything that was inside the 1938 set. Six pictures, one of them is dust.",
    pictures: [
      ["tiles", 1200, 900, "A row of glass tubes"],
      ["tiles", 900, 1200, "A dial with the names of cities"],
      ["pots", 1200, 900, "Screws in a cup"],
      ["night", 1200, 900, "The lamp behind the dial"],
      ["town", 900, 900, "A folded receipt"],
      ["hills", 1600, 500, "Dust"],
    ],
    favourites: 84,
  },
  {
    by: "miller",
    hours: 115,
    text: "The wheel, filmed by my nephew. It is a large file and stays on this server.",
    far: ["film-climb.mp4", "A mill wheel turns"],
  },
  {
    by: "mei",
    hours: 93,
    text: "A very long strip of paper.",
    pictures: [["tiles", 500, 2400, "A paper strip with a pattern of tiles, taller than the screen"]],
    favourites: 35,
  },
  {
    by: "nadia",
    hours: 66,
    id: "hidden",
    text: "How did you sleep in the wind? Results when the poll ends, so that nobody copies.",
    poll: {
      options: ["Well", "In parts", "What is sleep", "I am the wind"],
      hours: 200,
      votes: [31, 88, 140, 9],
      hidesTotals: true,
    },
  },
  {
    by: "hal",
    hours: 58,
    id: "comma",
    warning: "Grammar, strong language",
    text: "The comma before “and”. Where do you stand?",
    isSensitive: true,
    poll: { options: ["Always, and gladly", "Never and proudly"], hours: 20, votes: [201, 199] },
    favourites: 51,
  },
  {
    by: "oda",
    hours: 57.5,
    quotes: "comma",
    text: "I stand behind the archive, and in front of the kettle.",
  },
  {
    by: "elif",
    hours: 57,
    quotes: "opened",
    text: "“The third one from the left is staying with me.” I would translate it just like that.",
    quoteState: "pending",
  },
  { by: "sam", hours: 56, quotes: "hal1", text: "what he said", quoteState: "rejected" },
  {
    by: "grumble",
    hours: 55.5,
    quotes: "mirrors",
    text: "A lighthouse is no place for a server. Everybody knows that.",
    quoteState: "revoked",
  },
  {
    by: "noor",
    hours: 47,
    id: "chain1",
    quotes: "map",
    text: "I have looked at this map for an hour and now I want to live in the wrong church.",
  },
  { by: "reem", hours: 46, id: "chain2", quotes: "chain1", text: "I have drawn the stairs for it." },
  { by: "tomas", hours: 45, id: "chain3", quotes: "chain2", text: "And I have a fern for the window." },
  {
    by: "mei",
    hours: 43,
    quotes: "chain3",
    text: "The paper village has taken the whole thing over. Keys are with the mayor.",
  },
  {
    by: "oda",
    hours: 78,
    visibility: "private",
    text: "For those who know me: the visitor with the biscuit was my old teacher.",
  },
  {
    by: "oda",
    hours: 53,
    visibility: "unlisted",
    text: "Testing whether the new kettle can be heard in the reading room. It can.",
  },
  {
    by: "ilse",
    hours: 31,
    id: "secret1",
    visibility: "direct",
    text: "@oda Between us: can the archive take a very wet logbook? Nobody is to know that it fell in.",
  },
  {
    by: "oda",
    hours: 30.8,
    id: "secret2",
    answers: "secret1",
    visibility: "direct",
    text: "@ilse Bring it in a towel. I have blotting paper and no memory.",
  },
  {
    by: "ilse",
    hours: 30.5,
    answers: "secret2",
    visibility: "direct",
    text: "@oda You are the best dry place that I know.",
  },
  {
    by: "amara",
    hours: 8,
    visibility: "direct",
    text: "@oda @greta Could one of you confirm the year of the barrier? I need it before the paper does. It stays between us until Thursday.",
  },
  {
    by: "reem",
    hours: 13,
    language: "ar",
    text: "شكراً يا @oda على الخريطة! سأرسم الدرج مرة أخرى، بخط أوضح هذه المرة. #عمارة #harbour",
    favourites: 18,
  },
  { by: "sunny", hours: 24.5, text: "🥖🥖🥖", favourites: 66 },
  {
    by: "pepe",
    hours: 35,
    language: "es",
    text: "Farol nuevo. #faroles #noche #luz #puerto #calle #fotografia #nocturna #sombras #invierno #paseo #ciudad #lantern",
    pictures: [["night", 1200, 800, "Una luz amarilla detrás de una ventana mojada"]],
    favourites: 120,
  },
  {
    by: "mei",
    hours: 17,
    text: "Found in the quarry office, next to Euler:\n\n$$\\sum_{n=1}^{\\infty} \\frac{1}{n^2} = \\frac{\\pi^2}{6}$$\n\nNot ticked off yet.",
    favourites: 40,
  },
  {
    by: "priya",
    hours: 16.5,
    id: "lostcup",
    text: "Whoever has my cup :lost_cup: :lost_cup: :lost_cup: please bring it back before four, I can't think without it.",
  },
  { by: "wick", hours: 30, text: "One server, one lamp, one cup." },
  { by: "wick", hours: 29, language: "cy", text: "Mae'r môr yn dawel heddiw, a'r te yn boeth." },
  { by: "wick", hours: 28, language: "ta", text: "இன்று கடல் அமைதியாக இருக்கிறது." },
  { by: "kenji", hours: 10, text: "", boosts: "horn1" },
  { by: "oda", hours: 100, text: "", boosts: "opened" },
  { by: "oda", hours: 25, text: "", boosts: "storm" },
];
