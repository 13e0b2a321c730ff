import type { SeedNote } from "../types.ts";
import type { pagePictures } from "./pagePictures.ts";

interface Article {
  id: string;
  author: string;
  title: string;
  summary?: string;
  picture?: keyof typeof pagePictures;
  tags: string;
  minutesAgo: number;
  text: string;
  response: Partial<SeedNote>;
  /** Who says what about it; every third comment gets an answer. */
  comments: [author: string, text: string][];
}

export const articles: Article[] = [
  {
    id: "standing-on-roofs",
    author: "sanna",
    title: "A short history of standing on roofs",
    summary:
      "Chimney sweeps, astronomers, one goat. What people saw from up there, and why most of them stayed for the second sunset.",
    picture: "roofs",
    tags: "rooflines craft history",
    minutesAgo: 170,
    text: `People have always gone up to look at something and stayed to look at something else.

## The sweeps

The chimney sweeps came first. They had a reason, which is the best way to get onto a roof, and a brush, which is the second best. Old Halvar, who swept the customs house for forty years, kept a list of what he saw. It has three columns: *smoke*, *weather* and *people who think they are alone*. The third column is by far the longest and he burned it every New Year's Eve.

## The astronomers

They came for the stars and complained about the sweeps. From 1871 there was a telescope on the school. It was sold in 1920 because somebody had used it to look at the bakery.

> Nobody stays for the first sunset. They stay for the second one, the one that only they have noticed.

## The rules

1. It is longer on the way down.
2. Greet the plank.
3. What you see through a window belongs to the window.

## The goat

| Year | Roof | Reason |
| --- | --- | --- |
| 2021 | Fish market | unknown |
| 2023 | Greta Halm's | good tiles |
| 2026 | All of them | see above |

I asked it once what it was looking for. It looked at me for a long time, and then it looked at the sea, and I wrote that down.

More on the ladders behind all this: [the Ladder Club](https://ladderclub.example). For corrections, knock twice.`,
    response: {
      likes: 24,
      zaps: ["juno 5200 for the third column", "edda 2100", "ottoline 1000"],
      repostedBy: "ottoline edda",
    },
    comments: [
      ["edda", "Rule one is mine. I am glad to see it in such company."],
      ["sanna", "It was the first one that I wrote down."],
      ["greta", "THE TILES ARE FROM 1931."],
      ["marlow", "The telescope was in B flat. You could hear it turn."],
      ["dag", "I have always said that roofs are the floors of the sky."],
      ["wilma", "You have, and always from the ground."],
      ["hikaru", "二度目の夕日、よくわかります。"],
    ],
  },
  {
    id: "how-to-fold-a-map",
    author: "wilma",
    title: "How to draw a place that will not hold still",
    summary: "Sandbanks, markets and the desk at which all of this is supposed to happen.",
    picture: "fold",
    tags: "maps harbour",
    minutesAgo: 2000,
    text: `A sandbank is a rumour that boats believe. I have drawn the northern one forty times, and each map was right on the day it was printed.\n\n**Measure in the morning.** The sea is honest before breakfast.\n\n**Ask three people.** One will say left, one will say right, and the third will tell you about the year when it was an island.\n\n\`\`\`\ndepth = rope - hope\n\`\`\`\n\nIf all else fails, write "enough".`,
    response: { likes: 13, zaps: ["ferry 2340 enough"] },
    comments: [
      ["teo", "The third person was my father."],
      ["ferry", "We use this map. We also use our eyes."],
    ],
  },
  {
    id: "socket-in-february",
    author: "pavo",
    title: "What a relay does at night",
    picture: "lamps",
    tags: "relays",
    minutesAgo: 5600,
    text: `Mostly it waits. At 02:00 somebody in another time zone asks for their own notes, reads two, and leaves.\n\nAt 03:00 I restart it. A good client comes back by itself, without a word. A bad one comes back **four hundred times**, and then I put the kettle on.\n\n- Say what you want.\n- Say when you have had enough.\n- Do not shout the same question.\n\nThat is the whole protocol, and it also works with people.`,
    response: { likes: 17, repostedBy: "lena juno", zaps: ["corvane 10000 with our apologies"] },
    comments: [
      ["lena", "I feel addressed."],
      ["corvane", "We have counted. It was three hundred and ninety-nine."],
    ],
  },
  {
    id: "tousu-no-hi",
    author: "hikaru",
    title: "霧の日の撮りかた",
    summary: "見えないものを撮るための、五つの小さな約束。",
    tags: "写真 灯台",
    minutesAgo: 3400,
    text: "霧は被写体ではなく、相棒です。\n\n1. 急がない。\n2. 音のするほうへ向かない。\n3. 三枚だけ撮る。\n4. 猫がいたら、猫を撮る。\n5. 帰り道を覚えておく。\n\n五つ目がいちばん難しい。",
    response: { likes: 11, zaps: ["mio 500"] },
    comments: [["mio", "四つ目だけ守っています。"]],
  },
  {
    id: "daw-al-masabih",
    author: "noor",
    title: "عن المصابيح التي لا تنطفئ",
    summary: "ثلاث حكايات قصيرة عن الضوء ومن ينتظره.",
    tags: "ضوء حكايات",
    minutesAgo: 7600,
    text: "في بيت جدّي مصباح لم يُطفأ منذ تسعٍ وأربعين سنة. سألته لماذا، فقال: لأن أحدًا لم يطلب ذلك.\n\n> الضوء لا يُعلَّم، لكنه يتعلّم أسماءنا.\n\nحين يعود الصيادون يعدّون النوافذ المضاءة، ويعرفون من نام ومن ينتظر.",
    response: { likes: 15, repostedBy: "yusuf" },
    comments: [
      ["yusuf", "وأنا أعدّ الساعات المضاءة."],
      ["juno", "Read with a dictionary and a lamp. Thank you."],
    ],
  },
  {
    id: "o-azul",
    author: "bento",
    title: "Breve tratado do azul que falta",
    tags: "pintura azul",
    minutesAgo: 9900,
    text: "Há três azuis numa proa: o do mar, o do céu e o que o pintor queria.\n\nO terceiro não se vende. Mistura-se de manhã, com pressa, e à tarde já é outro.",
    response: { likes: 9 },
    comments: [
      ["tomoe", "四つ目の青もあります。乾く前の青です。"],
      ["lurdes", "Li isto em direto. Os sete aplaudiram."],
    ],
  },
];
