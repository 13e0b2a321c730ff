import { note, reply, type SeedNote } from "./types.ts";

/** Notes in Japanese, Arabic and Portuguese, and answers across languages. */
export const world: SeedNote[] = [
  note(
    "hikaru",
    "35m",
    "霧の朝。灯台の光が三メートル先で迷子になりました。しばらく一緒に歩きました。",
    {
      id: "fog",
      likes: 15,
      reactions: "🌫️ 🌫️ ☀️",
      zaps: ["mio 1000 パン代", "juno 500"],
      repostedBy: "mio juno",
      pictures: [
        { scene: "sea", width: 1600, height: 1067, alt: "霧の海と、かすかな灯台の光" },
        { scene: "hills", width: 1000, height: 1500, alt: "霧の中の島影" },
      ],
    },
    reply(
      "mio",
      "うちの坂も真っ白です。パンの匂いだけで店を見つけてもらっています。",
      reply("hikaru", "それが一番正しい地図ですね。", { likes: 6 }),
    ),
    reply("juno", "My lamp sends its regards. It also got lost, but with confidence."),
  ),
  note(
    "mio",
    "2h 30m",
    "本日のパン：くるみ、塩バター、そして猫が座ったので売れないもの一つ。",
    {
      likes: 12,
      reactions: "🐈 🐈 🐈 🍞",
      pictures: [{ scene: "bread", width: 1500, height: 1125, alt: "焼きたての丸いパンが並んでいる" }],
    },
    reply("tomoe", "その一つをください。"),
    reply("lurdes", "O gato tem bom gosto. 🐈"),
  ),
  note("tomoe", "7h", "「猫に注意」の看板を描いたら、猫が真剣に読んでいた。", {
    likes: 14,
    reactions: "😂 🐈",
  }),
  note("hikaru", "1d 2h", "「ここから先は海です」という看板の先に、もう一枚ありました。「本当に」。", {
    likes: 18,
    repostedBy: "tomoe kiri",
  }),
  note("mio", "1d 12h", "小麦粉の袋に「天地無用」。逆さまに届きました。パンは元気です。", { likes: 9 }),
  note(
    "tomoe",
    "2d 5h",
    "青を作るのに三時間。塗るのに三分。乾くのを見るのに一生。",
    { likes: 11 },
    reply("bento", "O azul nunca chega. Sei bem.", reply("tomoe", "青の友よ。", { likes: 7 })),
  ),
  note("hikaru", "3d 10h", "灯台の階段は百十二段。百十段目で必ず誰かが「あと少し」と言う。私です。", {
    likes: 10,
  }),
  note("mio", "5d 3h", "雨の日は食パンがよく売れます。みんな家で耳をすませているのだと思います。", {
    likes: 13,
  }),
  note("hikaru", "8d 7h", "カメラを忘れた日に限って、虹が二本。", { likes: 12 }),

  note(
    "yusuf",
    "1h 10m",
    "أصلحت اليوم ساعة توقفت عند الرابعة منذ ثلاثين عامًا. سألت صاحبها: أتريدها أن تمشي؟ قال: على مهل.",
    {
      id: "slowClock",
      likes: 16,
      reactions: "⏳ ⏳ ❤️",
      repostedBy: "noor salma",
    },
    reply("noor", "هذه أفضل طريقة للمشي.", { likes: 5 }),
    reply("clock", "I respect this."),
    reply("marlow", "Does it tick in three or in four?", reply("yusuf", "في ثلاثة، مثل رقصة قديمة.")),
  ),
  note("salma", "4h 40m", "خرج الخبز، ودخل الجيران. هكذا يبدأ كل شيء.", {
    likes: 10,
    pictures: [{ scene: "bread", width: 1200, height: 900, alt: "أرغفة ساخنة على لوح خشبي" }],
  }),
  note("noor", "13h", "ساعتي الشمسية تتأخر كلما مرّت غيمة، ولا تعتذر.", { likes: 13 }),
  note("yusuf", "2d 8h", "الزبون: كم الساعة؟ أنا: أيّ واحدة؟ عندي مئة وأربعون.", {
    likes: 17,
    reactions: "😂 😂",
  }),
  note("salma", "3d 16h", "قهوة واحدة للصبر، وثانية لأن الأولى كانت قصيرة.", { likes: 8 }),
  note(
    "noor",
    "5d 20h",
    "سؤال للقطط فقط: لماذا تجلسين دائمًا تحت الضوء الأخير؟",
    { likes: 9 },
    reply("kiri", "Because it is warm. – the cat"),
  ),
  note("yusuf", "7d 11h", "لا توجد ساعة معطلة، توجد ساعة تنتظر.", { likes: 12 }),

  note(
    "bento",
    "50m",
    "Hoje pintei uma proa inteira e sobrou azul. Não confio nisto.",
    {
      id: "blueLeft",
      likes: 12,
      reactions: "🔵 🔵 🚣",
      zaps: ["caio 300", "teo 1000 for the tin"],
      pictures: [
        { scene: "tiles", width: 1400, height: 1400, alt: "Padrão azul e branco na proa de um moliceiro" },
      ],
    },
    reply("lurdes", "Guarda-o para segunda-feira."),
    reply("tomoe", "青が余る？信じられません。"),
    reply("hal", "For the English readers: he is worried. This has never happened."),
  ),
  note(
    "lurdes",
    "3h 30m",
    "No ar: vinte minutos de chuva, sem comentários. Os sete ouvintes aprovaram. https://radio.example/chuva",
    { likes: 9, reactions: "📻 ☔" },
  ),
  note(
    "caio",
    "6h 30m",
    "Entreguei uma carta para “a senhora da janela verde”. Havia três. Tomei três cafés.",
    { id: "greenWindow", likes: 15, repostedBy: "lurdes bento" },
    reply("lurdes", "E qual era?"),
    reply("caio", "A quarta.", { likes: 11 }),
  ),
  note("bento", "1d 4h", "O rio está da cor das promessas de ontem.", { likes: 7 }),
  note("lurdes", "2d 1h", "Um ouvinte ligou para dizer que estava tudo bem. Passei em direto.", {
    likes: 14,
  }),
  note(
    "caio",
    "3d 2h",
    "A subida tem 14 %. A descida também, mas com opinião.",
    { likes: 8 },
    reply("luc", "send coordinates"),
  ),
  note(
    "hal",
    "4d 3h",
    "There is no English word for what the ferry said at the pier today, and perhaps that is for the best.",
    { likes: 10 },
    reply("ferry", "We stand by it."),
  ),
  note("bento", "6d 5h", "Ensinei o meu neto a misturar azul. Agora a parede da cozinha também sabe.", {
    likes: 13,
  }),
  note("lurdes", "8d 20h", "A antena caiu. A rádio continua, mas só para quem passa na rua.", { likes: 11 }),
];

/** Everything that can stand in a note beside words. */
export const contents: SeedNote[] = [
  note(
    "corvane",
    "8h 20m",
    "Version 26.9.2 is out: calmer threads, faster roofs. What changed: https://corvane.example/notes/26.9.2\n\nThank you for every report, @pavo above all.",
    {
      id: "release",
      likes: 16,
      repostedBy: "pavo",
      zaps: ["greta 1000 I CAN FIND THE BUTTON NOW.", "edda 2100"],
    },
  ),
  note(
    "pavo",
    "9h",
    "Relays that I keep: {relay:harbour} and {relay:lantern}. Tips for the kettle: {invoice:2100}",
    { id: "kettleInvoice", likes: 4 },
  ),
  note(
    "marlow",
    "1d 7h",
    "Sung by the wires on the bridge, all night: https://www.youtube.com/watch?v=wires440hz0",
    { id: "youtube", likes: 6 },
  ),
  note("luc", "1d 11h", "short one: https://www.youtube.com/shorts/stairs12try", { likes: 4 }),
  note(
    "dag",
    "1d 14h",
    "They are talking about my porridge elsewhere: https://x.com/porridgenews/status/1790000000000000042",
    { id: "xPost", likes: 3 },
  ),
  note("teo", "1d 21h", ":boat: :boat: :boat:", { likes: 6 }),
  note("greta", "2d 3h", "☕🐐", { likes: 12 }),
  note(
    "ottoline",
    "2d 10h",
    "Two links and a thought. The first book about lamps: https://library.example/lamps and the last: https://library.example/last-lamp",
    { likes: 4 },
  ),
  note(
    "wilma",
    "2d 17h",
    "# How to fold a map\n\n1. Open it.\n2. Regret it.\n3. Fold along the old lines:\n   - first the sea,\n   - then the **land**,\n   - last the *legend*.\n\n> A map that folds by itself is a window.\n\n| Fold | Mood |\n| --- | --- |\n| first | hopeful |\n| ninth | nautical |\n\n```\nmap.fold({ patience: 3 })\n```\n\nMore at [my desk](https://maps.example/folding).",
    { id: "markdown", likes: 9 },
  ),
  note(
    "lena",
    "3d 5h",
    "Rindfleischetikettierungsüberwachungsaufgabenübertragungsgesetz https://a-very-long-host-name.example/with/a/path/that/never/ends/and/goes/on/beyond/the/edge/of/every/telephone/ever/made?and=a&query=as&well=yes#and-a-fragment",
    { likes: 5 },
  ),
  note(
    "sanna",
    "3d 19h",
    `${"A long walk over the roofs, told in one breath. ".repeat(3)}\n\n${[
      "We began at the school, because the school has the oldest ladder and the youngest pigeons. From there one sees the harbour, the saltpans and, on clear days, tomorrow.",
      "The second roof belongs to the fish market. It smells of decisions. A woman in yellow boots showed us where the water goes when nobody looks.",
      "On the third roof somebody keeps bees, and somebody else keeps quiet about them. We kept quiet too, and were given honey.",
      "Between the third and the fourth there is a plank. It has a name, Margaret, and everyone greets it before stepping on.",
      "The fourth roof is not a roof. It is a garden that has forgotten to come down.",
      "On the fifth sat the goat. It had been waiting, it said nothing, and it was right.",
    ].join("\n\n")}`,
    { id: "longWalk", likes: 10, zaps: ["juno 4200 for Margaret"] },
  ),
  note("petra", "4d 7h", "Not for the faint of heart: my darkroom sink.", {
    likes: 6,
    warning: "dishes",
    pictures: [{ scene: "pots", width: 1000, height: 1000, alt: "A sink full of trays" }],
  }),
  note(
    "juno",
    "2h 5m",
    "Read this twice before you climb anything: {note:roofDraft}\n\nAnd then ask {profile:edda}.",
    { likes: 6 },
  ),
  note("rafi", "5d 8h", "1. e4, and now we wait.", { id: "chess", likes: 7 }),
  note("grump", "5d 10h", "#lamps #lamps #lamps #lamps #stairs #stairs #roofs #soup #salt #why #hashtags", {
    likes: 0,
  }),
  note("zeno", "6d 3h", "🐢", { likes: 8 }),
];
