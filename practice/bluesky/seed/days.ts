import { post, type SeedPost } from "./types.ts";

/** What people wrote over the last days, newest first; conversations are in `threads`. */
export const days: SeedPost[] = [
  post("bayweather", "12m", "Tallinn Bay, 6 m/s SW, waves 0.4 m, visibility 18 km. #TallinnBay", {
    likes: 1,
  }),
  post("aiko", "25m", "窯出しの朝。今回は割れが二つだけ。猫が一つ、私が一つ。", {
    id: "kiln",
    langs: ["ja"],
    likes: 9,
    repostedBy: "wren",
    pictures: [
      { scene: "pots", width: 1200, height: 1500, alt: "棚に並んだ焼きたての器。青と灰色の釉薬" },
      { scene: "pots", width: 1200, height: 1200, alt: "手のひらに乗る小さな湯呑み" },
      { scene: "bread", width: 1500, height: 1000, alt: "割れた皿の破片が木の机の上にある" },
    ],
  }),
  post(
    "jonas",
    "40m",
    "First rye of the day is out. If you can smell this post, you live too close to the bakery.",
    {
      id: "rye",
      likes: 7,
      pictures: [
        {
          scene: "bread",
          width: 1500,
          height: 1125,
          alt: "Six dark round loaves cooling on a wooden rack, flour in the air",
        },
      ],
    },
  ),
  post("otto", "55m", "🐕🌳💦🐿️❗️", { likes: 9 }),
  post(
    "reem",
    "1h 10m",
    "درجٌ في جبل عمّان لا يظهر على أي خريطة. أحصيت مئةً واثنتي عشرة درجة، ثم سألني طفل: لماذا لا تصعدين من الجهة الأخرى؟",
    {
      id: "stairs",
      langs: ["ar"],
      likes: 8,
      repostedBy: "tomas",
      pictures: [
        { scene: "town", width: 1000, height: 2000, alt: "درج حجري طويل وضيق بين بيوت قديمة" },
        { scene: "tiles", width: 1400, height: 1400, alt: "بلاط أرضي قديم بنقوش هندسية زرقاء وصفراء" },
      ],
    },
  ),
  post(
    "mei",
    "1h 30m",
    "Fell off the same move eleven times. Twelfth time I fell off the next one. Progress! 🧗‍♀️",
    {
      id: "fall",
      video: {
        alt: "A climber swings at a dark overhang, misses a hold and laughs in the rope",
        width: 320,
        height: 180,
      },
      likes: 7,
    },
  ),
  post(
    "devika",
    "2h 20m",
    "आज कक्षा में एक बच्चे ने पूछा: “मैडम, अगर पानी H₂O है, तो बर्फ़ का दिमाग़ ठंडा क्यों होता है?” पूरे अंक। 😂",
    {
      langs: ["hi"],
      likes: 8,
      repostedBy: "kettle",
    },
  ),
  post(
    "hana",
    "3h",
    "https://hana.example/devlog/clouds new devlog: how I taught the clouds to hold a grudge #gamedev #pixelart",
    {
      id: "devlog",
      likes: 6,
      link: {
        url: "https://hana.example/devlog/clouds",
        title: "How I taught the clouds to hold a grudge",
        description: "Three variables, one lighthouse and a spreadsheet of insults. Devlog 14.",
        picture: "night",
      },
    },
  ),
  post(
    "ines",
    "3h 20m",
    "Caldo verde for a Tuesday: potatoes, kale cut finer than you think, one good sausage, patience. That's the post, that's the recipe.",
    {
      likes: 6,
      pictures: [
        {
          scene: "pots",
          width: 1200,
          height: 900,
          alt: "A white bowl of green soup with two slices of sausage, a spoon beside it",
        },
      ],
    },
  ),
  post(
    "tomas",
    "4h",
    "05:12, somewhere after the border. The attendant has made coffee for everyone and refuses to say why.",
    {
      id: "border",
      likes: 8,
      repostedBy: "jonas marta ines",
      pictures: [
        {
          scene: "hills",
          width: 2400,
          height: 700,
          alt: "A very wide view from a train window: dark hills, a thin orange line of dawn",
        },
      ],
    },
  ),
  post(
    "samir",
    "4h 10m",
    "GOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOOAL",
    { likes: 2 },
  ),
  post("samir", "4h 12m", "he was offside. I was also offside. we were all offside", { likes: 2 }),
  post(
    "pavel",
    "4h 40m",
    "Clouds. 240 nights of clouds this year. My telescope is now mostly a coat stand with a very good view of the coat.",
    { likes: 7 },
  ),
  post("bayweather", "4h 12m", "Tallinn Bay, 9 m/s W, waves 0.9 m, visibility 7 km. #TallinnBay", {
    likes: 1,
  }),
  post(
    "marta",
    "5h 30m",
    "Saturday's count is up, with a map. Biggest surprise: the long-tailed ducks are two weeks early. @pavel.test you may bring the telescope after all. #birds #seabirds",
    {
      id: "count",
      likes: 5,
      link: {
        url: "https://seabirds.example/counts/saaremaa",
        title: "Saaremaa crossing, weekly count",
        description: "Twelve species, 418 birds, one pigeon. With a map of where each flock was seen.",
        picture: "sea",
      },
    },
  ),
  post("wren", "6h 20m", "thursday life drawing. twenty minutes, charcoal, cold feet", {
    id: "lifeDrawing",
    selfLabels: ["nudity"],
    likes: 4,
    pictures: [
      {
        scene: "hills",
        width: 1000,
        height: 1400,
        alt: "Charcoal drawing of a person sitting with their back to us",
      },
    ],
  }),
  post(
    "kettle",
    "7h",
    "What did the lighthouse keeper put on his toast? Nothing. He was out of jam and 40 km from shop. (We read sad books here.)",
    { likes: 6 },
  ),
  post("otto", "7h 30m", "Found: one stick. Lost: one stick. Found: same stick.", {
    id: "stick",
    likes: 19,
    repostedBy: "hana aiko mei",
  }),
  post(
    "ngozi",
    "9h",
    "Chart of the day: hours of power in my street (blue) against hours I was told there would be (grey). The grey line is very beautiful.",
    {
      likes: 7,
      pictures: [
        {
          scene: "tiles",
          width: 1600,
          height: 900,
          alt: "Bar chart: promised hours are 20 a day all month, real hours swing between 4 and 17",
        },
      ],
    },
  ),
  post("mei", "10h", "攀岩館週五晚上八點，新路線開放。帶水，帶朋友，不要帶藉口。", {
    langs: ["zh"],
    likes: 3,
  }),
  post("jonas", "11h", "", {
    likes: 3,
    link: {
      url: "https://media.tenor.com/Rk3hv8K0QyAAAAAC/dough-rising.gif?hh=280&ww=498",
      title: "dough rising",
      description: "ALT: a bowl of dough rises slowly and lifts its towel like a hat",
    },
  }),
  post("jonas", "11h 30m", "There is a group for bread emergencies now. You know who you are.", {
    id: "emergencies",
    likes: 4,
    link: {
      url: "https://bsky.app/chat/breadsos",
      title: "Bread emergencies",
      description: "Join the group chat",
    },
  }),
  post("hana", "12h", "me watching the build finish", {
    likes: 5,
    link: {
      url: "http://klipy.localhost:SERVICES_PORT/ii/moon-sways/moon-sways.gif?hh=400&ww=400",
      title: "moon sways",
      description: "Alt: a half moon rocks slowly from side to side, waiting",
    },
  }),
  post(
    "aiko",
    "13h",
    "A cup I made in 2016 came back for repair today. Its owner has had tea from it every morning since. I don't think I'll ever be paid better than that.",
    { id: "cup", likes: 20, repostedBy: "jonas ines kettle wren reem" },
  ),
  post(
    "ferry",
    "14h",
    "Lost and found, weekly report: 7 gloves (all left), 1 accordion, 1 birthday cake (claimed, slightly smaller).",
    { id: "lost", likes: 10, repostedBy: "marta jonas" },
  ),
  post(
    "reem",
    "15h",
    "I've drawn 48 doors in this city and not two of them are the same height. Standards came later, apparently with the cars.",
    { likes: 6 },
  ),
  post(
    "devika",
    "16h",
    "Marking 90 lab reports. Favourite sentence so far: “The result was as expected, which worried us.”",
    { id: "reports", likes: 9, repostedBy: "pavel ngozi" },
  ),
  post("tomas", "17h", "Quoting the ferry people because everyone should follow the ferry people.", {
    quotes: "lost",
    likes: 3,
  }),
  post("marta", "18h", "This. Exactly this.", { quotes: "cup", likes: 3 }),
  post("ines", "20h", "Somebody asked what I cook when nobody is looking. Toast. It's toast.", { likes: 7 }),
  post(
    "pavel",
    "22h",
    "Сегодня ночью на десять минут разошлись облака. Юпитер, четыре спутника и сосед в халате: «Ну что там?»",
    { langs: ["ru"], likes: 5 },
  ),
  post("samir", "23h", "thread of every wrong decision in the second half, with timestamps. 1/74", {
    likes: 1,
  }),
  post("megadeals", "23h 30m", "💥💥 MATTRESS -90% 💥💥 ONLY TODAY 💥💥 AND TOMORROW 💥💥", {
    labels: ["spam"],
    likes: 0,
  }),

  post(
    "jonas",
    "1d 2h",
    "My sourdough starter is nine years old today. It has outlived two ovens, one car and a marriage (not mine, I only did the cake).",
    { likes: 8, repostedBy: "ines" },
  ),
  post("wren", "1d 3h", "sketchbook page: gulls who know what they did", {
    id: "gulls",
    likes: 10,
    repostedBy: "marta otto hana",
    pictures: [
      {
        scene: "bird",
        width: 1200,
        height: 1200,
        alt: "Ink drawing of a gull looking away from an empty chip box",
      },
      { scene: "bird", width: 1200, height: 900, alt: "Ink drawing of two gulls, one whistling" },
      { scene: "bird", width: 900, height: 1200, alt: "Ink drawing of a gull in sunglasses" },
      { scene: "bird", width: 1600, height: 900, alt: "Ink drawing of a whole row of gulls, all innocent" },
    ],
  }),
  post(
    "marta",
    "1d 4h",
    "Ferry deck, 7 a.m., minus two, coffee in the left hand, counter in the right. I would not swap.",
    {
      likes: 6,
      pictures: [
        { scene: "sea", width: 900, height: 1600, alt: "Tall picture of a ferry's wake under a pink sky" },
        {
          scene: "hills",
          width: 1600,
          height: 900,
          alt: "The island as a thin dark line between sea and cloud",
        },
      ],
    },
  ),
  post(
    "hana",
    "1d 5h",
    "ten years ago I made a game about a snail. today a stranger sent me a photo of the snail tattooed on her arm. I had to go and stand in the kitchen for a bit",
    { likes: 20, repostedBy: "marta aiko wren mei" },
  ),
  post(
    "ngozi",
    "1d 7h",
    "If your survey question has the word “and” in it, it is two questions and zero answers.",
    { id: "and", likes: 8, repostedBy: "devika" },
  ),
  post("devika", "1d 7h", "Printing this for the staff room.", { quotes: "and", likes: 3 }),
  post("aiko", "1d 8h", "益子は雨。土が喜んでいる。", { langs: ["ja"], likes: 4 }),
  post(
    "ines",
    "1d 9h",
    "Pastel de nata, attempt 6. The ceiling is clean again, thank you for asking. @jonas.test your pastry trick works.",
    {
      likes: 7,
      pictures: [
        {
          scene: "bread",
          width: 1200,
          height: 1200,
          alt: "Twelve small custard tarts with dark spots, one is missing",
        },
      ],
    },
  ),
  post("kettle", "1d 10h", "Poll by kettle: one whistle for crime, two for poetry.", { likes: 4 }),
  post("otto", "1d 11h", "The vacuum cleaner is back. I have informed the neighbours.", { likes: 10 }),
  post(
    "reem",
    "1d 12h",
    "بيتٌ من عام ١٩٢٦، سقفه من خشب سفينة. سألت صاحبته عن السفينة فقالت: كانت تتأخر دائمًا.",
    {
      langs: ["ar"],
      likes: 7,
      pictures: [
        { scene: "town", width: 1500, height: 1000, alt: "واجهة بيت قديم من حجر فاتح، بثلاثة أقواس" },
      ],
    },
  ),
  post(
    "bayweather",
    "1d 12m",
    "Tallinn Bay, 14 m/s NW, waves 1.8 m, visibility 4 km. Hold on to your hat. #TallinnBay",
    { likes: 3 },
  ),
  post(
    "mei",
    "1d 13h",
    "Rest day. I have cleaned the flat, sharpened every knife, called my mother and alphabetised the tea. Somebody take me climbing.",
    { likes: 6 },
  ),
  post("quiet", "1d 14h", "It snowed, and nobody has walked on it yet.", { likes: 3 }),
  post(
    "tomas",
    "1d 15h",
    "The sleeper from the coast is back after eleven years! Times, prices and which side has the sea:",
    {
      id: "sleeper",
      likes: 9,
      repostedBy: "jonas kettle marta",
      link: {
        url: "https://nighttrains.example/coast-sleeper",
        title: "The coast sleeper runs again",
        description: "Three times a week from April. Sit on the left going south.",
        picture: "hills",
      },
    },
  ),
  post(
    "pavel",
    "1d 17h",
    "For everyone who asks which telescope to buy: the one light enough that you carry it outside on a cold Tuesday. Mine cost less than my boots and has shown my children Saturn's rings, a comet, the neighbour's cat on the neighbour's roof, and how long eleven seconds last. Start there. Buy boots first.",
    { id: "boots", likes: 9, repostedBy: "marta devika" },
  ),
  post("wren", "1d 18h", "redrew my old bird poster for @marta.test and the ferry. spot the pigeon", {
    id: "poster",
    likes: 9,
    repostedBy: "ferry marta",
    pictures: [
      {
        scene: "bird",
        width: 1000,
        height: 1414,
        alt: "Poster with twelve seabirds in rows, and one pigeon in the third row",
      },
    ],
  }),
  post("samir", "1d 20h", "nobody talk to me", { likes: 2 }),
  post("samir", "1d 20h", "ok somebody talk to me", { likes: 4 }),

  post(
    "marta",
    "2d 1h",
    "New here from the ferry? Hello! I made a small starter pack of people who look up, down or out of windows for a living.",
    { quotes: "pack:windows", likes: 4 },
  ),
  post(
    "ines",
    "2d 2h",
    "Things my grandmother measured with: a cup without a handle, a coin, the length of one song.",
    { id: "measures", likes: 19, repostedBy: "jonas aiko marta kettle" },
  ),
  post("jonas", "2d 2h", "The song is about four minutes. I checked against eggs.", {
    quotes: "measures",
    likes: 4,
  }),
  post("hana", "2d 4h", "the playtest went well! everyone got lost and nobody wanted to leave #gamedev", {
    likes: 7,
  }),
  post(
    "ngozi",
    "2d 5h",
    "Dear officials: a scanned photo of a printed spreadsheet is not open data. It is a landscape.",
    { likes: 10, repostedBy: "reem pavel devika" },
  ),
  post("aiko", "2d 6h", "Glaze tests. Number 7 is the sea that @marta.test keeps describing.", {
    id: "glaze",
    likes: 8,
    repostedBy: "marta",
    pictures: [
      {
        scene: "tiles",
        width: 2000,
        height: 800,
        alt: "Two rows of small clay tiles from white to deep blue-green, numbered 1 to 14",
      },
    ],
  }),
  post(
    "ferry",
    "2d 7h",
    "To the passenger who left a note saying “nice boat”: thank you. The boat has been told.",
    { likes: 20, repostedBy: "marta otto jonas tomas" },
  ),
  post("devika", "2d 8h", "सोमवार: दो प्रयोग, एक अलार्म, शून्य चोट। अच्छा दिन।", { langs: ["hi"], likes: 5 }),
  post("otto", "2d 9h", "🥪👀🥪👀🥪", { likes: 8 }),
  post("mei", "2d 10h", "Topo for the new sector, drawn on a napkin, now with fewer coffee stains.", {
    likes: 4,
    pictures: [
      {
        scene: "hills",
        width: 1400,
        height: 1050,
        alt: "Hand-drawn map of a cliff with nine numbered climbing routes",
      },
    ],
  }),
  post("otto", "2d 10h 30m", "I know The Colonel. He owes me a sandwich.", {
    quotes: "gullNames",
    likes: 12,
  }),
  post("lars", "2d 11h", "Hello.", { likes: 2 }),
  post(
    "bayweather",
    "2d 12m",
    "Tallinn Bay, 3 m/s S, waves 0.2 m, visibility 25 km. You can see the island. #TallinnBay",
    { likes: 2 },
  ),
  post("reem", "2d 13h", "Client: we want it to feel old. Me: it is old. Client: older.", {
    likes: 9,
    repostedBy: "tomas",
  }),
  post("kettle", "2d 14h", "A reminder that returning a book late is still returning a book.", { likes: 8 }),
  post("wren", "2d 15h", "warning for the next picture: a very detailed dead fish. I thought it was pretty", {
    id: "fish",
    labels: ["graphic-media"],
    likes: 2,
    pictures: [{ scene: "sea", width: 1200, height: 800, alt: "Painted study of a dead fish on newspaper" }],
  }),
  post(
    "pavel",
    "2d 17h",
    "Metric prefixes, ranked by how often my family makes fun of me for using them: milli, mega, pico, and “a tiny bit”.",
    { likes: 3 },
  ),
  post(
    "tomas",
    "2d 19h",
    "Station cat, platform 4. He has a timetable and he keeps to it, which makes one of them.",
    {
      likes: 10,
      repostedBy: "marta mei",
      pictures: [
        { scene: "night", width: 1000, height: 1000, alt: "A grey cat sits under a station clock at night" },
      ],
    },
  ),

  post("marta", "3d 3h", "Names that gulls would choose for themselves: Duchess. The Colonel. Free Lunch.", {
    id: "gullNames",
    likes: 9,
    repostedBy: "wren otto",
  }),
  post("jonas", "3d 4h", "Every bread question is a patience question wearing flour.", {
    likes: 7,
    repostedBy: "ines",
  }),
  post(
    "ines",
    "3d 6h",
    "Leftover rice, one egg, spring onion, the good soy sauce, done. Dinner for people who had plans.",
    { likes: 5 },
  ),
  post(
    "aiko",
    "3d 6h 30m",
    "土を練るとき、祖父はいつも「急ぐな、土は昨日のことを覚えている」と言っていました。子どもの頃は冗談だと思っていたのに、三十年たった今、同じことを弟子に言っています。昨日いらいらしながら練った土は、今日ろくろの上で必ず揺れる。雨の日の土は機嫌がよく、風の強い日の土は話を聞かない。器を作る仕事は、半分が手の仕事で、半分が待つ仕事です。待っている間に、お茶を飲み、猫をどかし、海の写真を見て、また少し待つ。窯を開ける朝だけは、何年たっても眠れません。割れた器も捨てずに、庭の道に並べています。もうすぐ門まで届きます。遊びに来る人は、どうぞその上を歩いてください。とてもいい音がします。🫖🐈🍵🌿🏺✨🪴🐚🌙🍂",
    { id: "clay", langs: ["ja"], likes: 9 },
  ),
  post("aiko", "3d 7h", "弟子が初めてまっすぐな湯呑みを作った。本人より私が泣いた。", {
    langs: ["ja"],
    likes: 8,
  }),
  post("hana", "3d 8h", "I have renamed the bug “Gerald” and now I can't fix him", {
    likes: 19,
    repostedBy: "marta pavel wren",
  }),
  post(
    "ngozi",
    "3d 9h",
    "Correction to yesterday's chart: the y axis was right, I was wrong, and the pepper seller noticed first.",
    { likes: 7 },
  ),
  post(
    "devika",
    "3d 10h",
    "Reading with @kettle.test tonight! Tea is on, phone goes off after this. #KettleClub",
    { likes: 4 },
  ),
  post("samir", "3d 11h", "I have calmed down. I have watched it again. I have not calmed down.", {
    likes: 3,
  }),
  post("otto", "3d 12h", "Met a bigger dog. We agreed that I am bigger.", {
    likes: 20,
    repostedBy: "marta hana aiko",
  }),
  post(
    "reem",
    "3d 13h",
    "شكرًا لكل من أرسل صور أبواب بيوت جدّاتهم. وصلتني مئتا صورة، وبكيت عند الباب الأزرق.",
    { langs: ["ar"], likes: 9, repostedBy: "ngozi" },
  ),
  post("mei", "3d 14h", "The students asked for an easy route. I called it “Easy”. It is not easy.", {
    likes: 6,
  }),
  post(
    "bayweather",
    "3d 12m",
    "Tallinn Bay, 17 m/s N, waves 2.4 m, visibility 2 km. The 14:10 will dance. #TallinnBay",
    { likes: 3 },
  ),
  post("ferry", "3d 15h", "The 14:10 danced. Everyone is fine. The soup is not.", {
    id: "danced",
    likes: 19,
    repostedBy: "marta jonas bayweather",
  }),
  post("pavel", "3d 16h", "A tide can reach the soup after all.", { quotes: "danced", likes: 8 }),
  post(
    "tomas",
    "3d 18h",
    "Developed a roll from 2009 that I found in a coat. Twenty-three pictures of one bridge, and one of a person I never met. If this is you: you look happy.",
    {
      likes: 8,
      repostedBy: "reem aiko",
      pictures: [
        { scene: "night", width: 1500, height: 1000, alt: "A grainy picture of an iron bridge in fog" },
        { scene: "town", width: 1000, height: 1500, alt: "A person laughing on the bridge, out of focus" },
      ],
    },
  ),
  post("quiet", "3d 20h", "The kettle and I have reached an understanding.", { likes: 2 }),

  post(
    "marta",
    "4d 2h",
    "Bird ringing today. For those who ask: it doesn't hurt them, it takes forty seconds, and yes, they do remember me, and no, not fondly.",
    {
      likes: 8,
      pictures: [
        {
          scene: "bird",
          width: 1200,
          height: 1600,
          alt: "A small black and white seabird held gently in a gloved hand, looking insulted",
        },
      ],
    },
  ),
  post(
    "wren",
    "4d 3h",
    "my neighbour whistles the same four notes every morning and today, after three years, he did the fifth",
    { likes: 10, repostedBy: "marta kettle" },
  ),
  post(
    "nadia",
    "4d 4h",
    "Eleven hours of practice this week, and the best note was the one the kettle made.",
    { likes: 4 },
  ),
  post(
    "jonas",
    "4d 5h",
    "New in the shop: yesterday's bread at half price. It's the better bread. Don't tell the new bread.",
    { likes: 7 },
  ),
  post("kettle", "4d 7h", "We have a feed now, for everybody who posts about what they read.", {
    quotes: "feed:reading",
    likes: 5,
  }),
  post("ines", "4d 8h", "Se a receita diz “sal a gosto”, o gosto é meu.", { langs: ["pt"], likes: 6 }),
  post(
    "devika",
    "4d 9h",
    "Q: What did the thermometer say to the flask?\nA: You're only graduated, but I have degrees.\n\n(Class 9B laughed. Class 9B is on my side now.)",
    { likes: 6 },
  ),
  post(
    "ngozi",
    "4d 10h",
    "Three rules for tables:\n\n1. Sort by what matters.\n2. Say the unit.\n3. If nobody will read row 200, neither should you print it.",
    { likes: 9, repostedBy: "pavel reem devika" },
  ),
  post("hana", "4d 12h", "soundtrack is done. the last track is just my radiator, slowed down", { likes: 5 }),
  post("otto", "4d 13h", "Bath. Betrayal. Towel. Forgiveness.", {
    likes: 20,
    repostedBy: "marta mei hana jonas",
  }),
  post(
    "aiko",
    "5d 2h",
    "People ask how long a bowl takes. Twenty minutes on the wheel, three weeks to dry, two fires, and thirty years.",
    { id: "bowl", likes: 20, repostedBy: "marta jonas kettle" },
  ),
  post(
    "tomas",
    "5d 4h",
    "My father drove trains for 40 years and still waves at every one that passes. They all wave back. I thought that was normal until I was twelve.",
    { likes: 20, repostedBy: "marta ferry reem ines" },
  ),
  post(
    "reem",
    "5d 6h",
    "Plans for a school library with a reading ledge in every window. The children asked for a slide, too. There will be a slide.",
    {
      likes: 9,
      repostedBy: "kettle",
      pictures: [
        {
          scene: "town",
          width: 1800,
          height: 1000,
          alt: "Coloured section drawing of a small two-storey library with deep windows and a slide",
        },
      ],
    },
  ),
  post("mei", "5d 8h", "Chalk in my hair, chalk in my tea, chalk in the cat. 好日子。", {
    langs: ["en", "zh"],
    likes: 4,
  }),
  post(
    "ferry",
    "5d 10h",
    "Captain's birthday today. The horn at noon was him, the horn at 12:01 was also him.",
    { likes: 9, repostedBy: "marta" },
  ),
  post(
    "pavel",
    "5d 12h",
    "Tonight's list: Mars (if it clears), the Pleiades (if it clears), bed (if it doesn't).",
    { likes: 3 },
  ),
  post("marta", "6d 1h", "First day of the winter season. New notebook, same pencil, hello again, sea.", {
    id: "pinned",
    likes: 8,
    repostedBy: "ferry",
    pictures: [
      {
        scene: "sea",
        width: 1600,
        height: 1200,
        alt: "An open notebook with an empty table of birds, behind it a calm blue sea",
      },
    ],
  }),
  post(
    "ngozi",
    "6d 4h",
    "Started counting potholes. Stopped at the corner. Counting people who know a pothole's name instead.",
    { likes: 7 },
  ),
  post("samir", "6d 6h", "new season. new hope. same defence", { likes: 4 }),
  post("megadeals", "6d 8h", "HOT SINGLES AND HOT PHONES IN YOUR AREA 📱📱📱 pics inside", {
    labels: ["porn"],
    likes: 0,
    pictures: [{ scene: "tiles", width: 800, height: 800, alt: "" }],
  }),
];
