import type { Look } from "../../shared/pictures.ts";

export interface Person {
  name: string;
  displayName?: string;
  description?: string;
  avatar?: Look;
  /** The hue of a landscape. */
  banner?: number;
  follows: string[];
  /** Who may write to this person in chats. */
  chats?: "all" | "following" | "none";
  labels?: string[];
  /** What became of the account after all that it wrote; it can still be signed in to. */
  fate?: "deactivated" | "suspended";
}

/** The people of the practice network. The first one is the account that most screens are looked at with. */
export const people: Person[] = [
  {
    name: "marta",
    displayName: "Marta Ilves",
    description:
      "Seabird counter on the ferry to Saaremaa. Tide tables, flat bread, bad puns. Photos are mine unless a gull took them.\n\nhttps://kettle.example/marta · she/her · #birds",
    avatar: { hue: 205, shape: "bird" },
    banner: 205,
    follows:
      "jonas aiko reem hana kettle devika tomas ngozi ferry wren samir ines pavel mei otto bayweather lars lotte vasko".split(
        " ",
      ),
    chats: "all",
  },
  {
    name: "jonas",
    displayName: "Jonas with a remarkably long display name that has to give way",
    description:
      "Bread, bicycles and other slow-moving things. Baker in Malmö, up before the gulls. Ask me about rye.",
    avatar: { hue: 32, shape: "face" },
    banner: 32,
    follows: "marta aiko kettle devika ines otto wren pavel tomas reem ferry".split(" "),
    chats: "all",
  },
  {
    name: "aiko",
    displayName: "Aiko 相子",
    description:
      "陶芸家。益子の小さな窯で器を焼いています。 Potter in Mashiko. I post the cracks too.\n\nNext kiln opening: first Sunday of the month.",
    avatar: { hue: 350, shape: "cup" },
    banner: 18,
    follows: "marta jonas hana wren kettle mei ines pavel reem".split(" "),
    chats: "all",
  },
  {
    name: "reem",
    displayName: "ريم الحسن",
    description:
      "مهندسة معمارية في عمّان. أرسم البيوت القديمة قبل أن تُنسى.\n\nArchitect. Old houses, new stairs.",
    avatar: { hue: 168, shape: "face" },
    banner: 168,
    follows: "marta aiko jonas ngozi tomas wren kettle hana".split(" "),
    chats: "following",
  },
  {
    name: "hana",
    displayName: "Hana",
    description: "makes small games about large weather. pixels, synths, tea. demo out when it's out",
    avatar: { hue: 285, shape: "moon" },
    banner: 265,
    follows: "marta aiko wren mei otto kettle samir jonas pavel bayweather".split(" "),
    chats: "all",
  },
  {
    name: "kettle",
    displayName: "Kettle Club",
    description:
      "A reading club with a kettle. One book a month, no homework, spoilers behind the biscuit tin.\n\nThis month: The Summer Book. Join in with #KettleClub",
    avatar: { hue: 18, shape: "letter" },
    banner: 38,
    follows: "marta jonas aiko reem devika ines".split(" "),
    chats: "all",
  },
  {
    name: "devika",
    displayName: "Devika Rao · देविका",
    description:
      "Chemistry teacher in Pune. मेरी कक्षा में सबसे ज़्यादा सवाल मैं पूछती हूँ। Opinions are my own, explosions are supervised.",
    avatar: { hue: 325, shape: "face" },
    banner: 325,
    follows: "marta jonas kettle ngozi pavel ines hana otto".split(" "),
    chats: "following",
  },
  {
    name: "tomas",
    displayName: "Tomás Quiroga",
    description:
      "Night trains and the people who run them. Film, mostly 35 mm. Based wherever the timetable says.",
    avatar: { hue: 228, shape: "hills" },
    banner: 228,
    follows: "marta reem jonas ines mei ngozi ferry".split(" "),
    chats: "all",
  },
  {
    name: "ngozi",
    displayName: "Ngozi Okafor",
    description:
      "Data journalist, Lagos. I count things until they start to make sense. Tips: by chat, or on paper under the third mango tree.",
    avatar: { hue: 140, shape: "face" },
    banner: 120,
    follows: "marta reem devika pavel tomas kettle bayweather".split(" "),
    chats: "all",
  },
  {
    name: "ferry",
    displayName: "Old Harbour Ferry",
    description: "Departures, delays and the occasional seal. Staffed 6:00 to 22:00. Lost gloves: pier 2.",
    avatar: { hue: 200, shape: "boat" },
    banner: 195,
    follows: "marta bayweather".split(" "),
    chats: "none",
  },
  {
    name: "wren",
    displayName: "Wren 🪶",
    description:
      "illustrator, they/them. life drawing on thursdays (labelled, mind the settings). commissions closed until spring",
    avatar: { hue: 95, shape: "bird" },
    banner: 85,
    follows: "marta aiko hana mei reem otto jonas".split(" "),
    chats: "following",
  },
  {
    name: "samir",
    displayName: "Samir ⚽️🏆 LIVE",
    description: "Every match. Every minute. Every opinion. You were warned.",
    avatar: { hue: 10, shape: "face" },
    banner: 5,
    follows: "marta hana ines otto mei tomas".split(" "),
  },
  {
    name: "ines",
    displayName: "Inês Duarte",
    description: "Cooks for twelve, eats with four. Recipes without the life story. Porto.",
    avatar: { hue: 55, shape: "cup" },
    banner: 48,
    follows: "marta jonas aiko devika kettle tomas otto".split(" "),
    chats: "all",
  },
  {
    name: "pavel",
    displayName: "Павел Орлов",
    description: "Amateur astronomer with a very patient family. 60° north, mostly clouds.",
    avatar: { hue: 245, shape: "moon" },
    banner: 245,
    follows: "marta devika ngozi hana jonas bayweather aiko".split(" "),
    chats: "all",
  },
  {
    name: "mei",
    displayName: "Mei Lin 林美",
    description: "Climbing, falling, filming both. 攀岩教練。",
    avatar: { hue: 180, shape: "hills" },
    banner: 150,
    follows: "marta aiko hana wren tomas samir otto".split(" "),
    chats: "all",
  },
  {
    name: "otto",
    displayName: "Otto 🐕",
    description: "Dog. Head of Sticks, North District.",
    avatar: { hue: 30, shape: "dog" },
    banner: 100,
    follows: "marta jonas hana aiko wren mei ines ferry".split(" "),
    chats: "all",
  },
  {
    name: "bayweather",
    displayName: "Tallinn Bay Weather",
    description: "Wind, waves and visibility, posted by a small computer on a roof. Not for navigation.",
    avatar: { hue: 190, shape: "moon" },
    follows: [],
    labels: ["bot"],
  },
  // Never filled in a profile.
  { name: "lars", follows: "marta jonas".split(" ") },
  {
    name: "nadia",
    displayName: "Nadia Petrenko",
    description: "Violin, silence, violin.",
    avatar: { hue: 305, shape: "face" },
    banner: 300,
    follows: "aiko reem pavel kettle".split(" "),
    chats: "none",
  },
  {
    name: "megadeals",
    displayName: "🔥🔥 MEGA DEALS 🔥🔥 90% OFF",
    description: "LIMITED TIME!!! Phones, watches, mattresses. Reply DEAL.",
    avatar: { hue: 0, shape: "tag" },
    follows: "marta jonas aiko reem hana kettle devika tomas ngozi wren samir ines pavel mei otto".split(" "),
  },
  {
    name: "quiet",
    displayName: "Somebody quiet",
    description: "Only for people who are signed in.",
    avatar: { hue: 215, shape: "moon" },
    follows: "marta aiko".split(" "),
    labels: ["!no-unauthenticated"],
  },
  {
    name: "spoilers",
    displayName: "Spoiler Watch",
    description:
      "A labeler for people who haven't finished the book. Subscribe, then choose what you want to be warned of.",
    avatar: { hue: 270, shape: "tag" },
    banner: 270,
    follows: ["kettle"],
  },
  {
    name: "commons",
    displayName: "Practice Network",
    description: "The account of the network itself. Feeds, news, and nothing that leaves this machine.",
    avatar: { hue: 215, shape: "hills" },
    banner: 215,
    follows: ["marta"],
  },
  {
    name: "lotte",
    displayName: "Lotte Vink",
    description: "Back after the harvest. Or not.",
    avatar: { hue: 75, shape: "face" },
    follows: "marta jonas ines".split(" "),
    chats: "all",
    fate: "deactivated",
  },
  {
    name: "vasko",
    displayName: "Vasko",
    description: "The truth about lighthouses.",
    avatar: { hue: 260, shape: "boat" },
    follows: "marta ferry".split(" "),
    chats: "all",
    fate: "suspended",
  },
];

/** Those who write, like and answer up to this day. */
export const presentPeople = people.filter(({ fate }) => !fate);
