/** What people write in other languages, and what it means. */
const TRANSLATIONS: [language: string, text: string, english: string, pronunciation?: string][] = [
  [
    "ja",
    "窯の温度がようやく下がった。明日の朝に開けます。割れていませんように。",
    "The kiln has finally cooled down. I will open it tomorrow morning. Let nothing be broken.",
    "Kama no ondo ga yōyaku sagatta. Ashita no asa ni akemasu. Warete imasen yō ni.",
  ],
  [
    "ja",
    "開けました。二つ割れて、ひとつは思ったより良い。",
    "I opened it. Two are broken, and one is better than I thought.",
    "Akemashita. Futatsu warete, hitotsu wa omotta yori yoi.",
  ],
  [
    "ja",
    "嵐の夜は、土がよくしゃべる。",
    "On stormy nights the clay talks a lot.",
    "Arashi no yoru wa, tsuchi ga yoku shaberu.",
  ],
  [
    "ja",
    "益子で器を焼いています。窯を開ける日がいちばん怖い。",
    "I fire pots in Mashiko. The day I open the kiln is the scariest.",
  ],
  [
    "ar",
    "هذا الدرج بُني لأقدام أصغر من أقدامنا. قِسْته اليوم، وسأرسمه غداً.",
    "These stairs were built for feet smaller than ours. I measured them today, and I will draw them tomorrow.",
  ],
  ["ar", "الدرج القديم صمد.", "The old stairs held."],
  [
    "ar",
    "مهندسة معمارية. أرسم البيوت القديمة قبل أن تُنسى.",
    "Architect. I draw old houses before they are forgotten.",
  ],
  [
    "de",
    "Das Zahnrad von 1911 läuft wieder. Es klingt wie jemand, der recht behalten hat.",
    "The gear wheel of 1911 is running again. It sounds like somebody who turned out to be right.",
  ],
  [
    "de",
    "Frage an die Runde: Wie viel Wasser verträgt ein Roggenteig, bevor er beleidigt ist?",
    "A question for all: how much water does a rye dough take before it is offended?",
  ],
  [
    "de",
    "Müller in vierter Generation, Erster mit WLAN. Schreibt über Mehl, Wasser und Zahnräder.",
    "Miller in the fourth generation, the first with Wi-Fi. Writes about flour, water and gear wheels.",
  ],
  [
    "tr",
    "Bugün bir çamaşır talimatını çevirdim: “Gölgede kurutunuz.” Şiir gibi.",
    "Today I translated a washing instruction: “Dry in the shade.” Like a poem.",
  ],
  [
    "es",
    "Cuatro faroles, cuatro noches. El tercero siempre tarda más.",
    "Four lamps, four nights. The third one always takes longer.",
  ],
  ["es", "Fotógrafo de faroles.", "Photographer of street lamps."],
  [
    "pl",
    "Dzisiaj w zielniku: liść, którego nikt nie zamówił.",
    "Today in the herbarium: a leaf that nobody ordered.",
  ],
  ["pl", "Zielnik, kalosze, kawa.", "Herbarium, rubber boots, coffee."],
];

export interface Translation {
  text: string;
  language: string;
  pronunciation: string;
}

const SCRIPTS: [language: string, letters: RegExp][] = [
  ["ja", /[\p{Script=Hiragana}\p{Script=Katakana}]/u],
  ["zh", /\p{Script=Han}/u],
  ["ar", /\p{Script=Arabic}/u],
  ["ru", /\p{Script=Cyrillic}/u],
  ["de", /\b(und|der|die|das|nicht|ist)\b/i],
];

/** Translates what it knows into English; of everything else it keeps the words and says which language was wanted. */
export function translate(text: string, target: string, source = "auto"): Translation {
  const known = TRANSLATIONS.filter(([, original]) => text.includes(original));
  const [first] = known;
  const guessed = SCRIPTS.find(([, letters]) => letters.test(text))?.[0] ?? "en";
  const language = source !== "auto" ? source : (first?.[0] ?? guessed);
  if (first && target.startsWith("en")) {
    const translated = known.reduce(
      (result, [, original, english]) => result.replace(original, english),
      text,
    );
    return { text: translated, language, pronunciation: first[3] ?? "" };
  }
  const isSame = language === target.split("-")[0];
  return { text: isSame ? text : text.replace(/^(?=.)/gm, `[${target}] `), language, pronunciation: "" };
}
