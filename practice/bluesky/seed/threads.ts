import { post, reply, type SeedPost } from "./types.ts";

/** Conversations: deep ones, branching ones, and ones with something missing. */
export const threads: SeedPost[] = [
  post(
    "marta",
    "2h",
    "Forty-one razorbills on the morning crossing, and one very confused pigeon who came along for the ride and back.",
    {
      id: "razorbills",
      likes: 9,
      repostedBy: "aiko ngozi wren",
      pictures: [
        {
          scene: "sea",
          width: 1600,
          height: 1067,
          alt: "Grey morning sea from a ferry's rail, a row of small dark birds low over the water",
        },
      ],
    },
    reply(
      "jonas",
      "Did the pigeon pay?",
      reply(
        "marta",
        "Return ticket, bird rate.",
        reply(
          "ferry",
          "We can confirm: the pigeon had a valid ticket and better manners than row 14.",
          { likes: 8 },
          reply(
            "jonas",
            "I was in row 14.",
            reply(
              "ferry",
              "We know, Jonas.",
              { likes: 9 },
              reply(
                "otto",
                "I was also in row 14. No comment.",
                reply("marta", "Otto had the window seat and behaved like a gentleman until the sandwich."),
              ),
            ),
          ),
        ),
      ),
    ),
    reply(
      "pavel",
      "Forty-one! On Sunday I counted twelve from the breakwater. Is the bay filling up or is my telescope lazy?",
      reply(
        "marta",
        "Both, I suspect. They follow the sprat, and the sprat came in on Monday night.",
        reply("pavel", "Then I'll bring the telescope and a sandwich. For the sprat."),
      ),
    ),
    reply(
      "reem",
      "هل يمكن رؤيتها من الشاطئ أيضًا؟",
      { langs: ["ar"] },
      reply("marta", "نعم، في الصباح الباكر! (thank you, dictionary)", { langs: ["ar", "en"] }),
    ),
    reply("samir", "birds again?? there is a MATCH ON"),
    reply("megadeals", "🔥 BINOCULARS 90% OFF 🔥 reply DEAL 🔥", { labels: ["spam"] }),
  ),
  post(
    "kettle",
    "1d 1h",
    "This month we read The Summer Book. First meeting on Thursday at seven: bring a cup, we bring the water. #KettleClub",
    { id: "summerBook", likes: 7, repostedBy: "marta ines" },
    reply(
      "devika",
      "Can I join from Pune? It will be half past ten at night and I will be wearing pyjamas.",
      reply("kettle", "Pyjamas are the dress code.", { likes: 5 }),
    ),
    reply("jonas", "I'll be there until nine, then the sourdough needs me."),
    reply(
      "ines",
      "I have read it three times and will pretend that I haven't.",
      reply("kettle", "You cried in the first ten minutes last time, Inês."),
    ),
  ),
  post(
    "hana",
    "5h",
    "the weather in my game now has opinions. it rained on a player because he was rude to a lighthouse",
    { id: "weatherGame", likes: 10, repostedBy: "marta mei wren pavel" },
    reply(
      "bayweather",
      "Wind 6 m/s from SW. No opinion.",
      { likes: 8 },
      reply("hana", "this is the best reply I have ever had from a roof"),
    ),
    reply(
      "wren",
      "can the lighthouse forgive him?",
      reply(
        "hana",
        "it can. it takes eleven in-game days and a sincere sandwich",
        reply(
          "wren",
          "what makes a sandwich sincere",
          reply(
            "hana",
            "no crusts removed",
            reply(
              "jonas",
              "Correct. Crust is character.",
              reply("ines", "I'd like to object, but I can't find the angle."),
            ),
          ),
        ),
      ),
    ),
    reply("mei", "Does it snow sideways if you insult a mountain?", reply("hana", "writing this down")),
  ),
  post(
    "ngozi",
    "8h",
    "I asked 312 market traders in Lagos what they would change first. Not taxes, not roads: shade. 61% said shade. A short thread on what a tree is worth. 🧵",
    { id: "shade", likes: 9, repostedBy: "marta reem devika kettle tomas" },
    reply(
      "ngozi",
      "1/ Under a tree, a stall sells for two hours longer a day. That is not a feeling, I sat there with a notebook and a very patient woman who sells peppers.",
      reply(
        "ngozi",
        "2/ Two more hours are about a fifth more money. A mango tree takes six years to throw real shade. An umbrella takes one storm to leave.",
        reply(
          "ngozi",
          "3/ So who plants the tree? Whoever expects to be there in six years. Most traders rent by the month.",
          reply(
            "ngozi",
            "4/ The one market that has trees planted them in 1974. Nobody remembers who decided it. I found her. She is 91 and her first question was whether they still fruit.",
            reply(
              "ngozi",
              "5/ They do. I brought her two mangoes. That's the thread.",
              { likes: 10 },
              reply("marta", "I wasn't ready for number four."),
              reply("reem", "نقطة مهمة جدًا. الظل بنية تحتية.", { langs: ["ar"] }),
            ),
          ),
        ),
      ),
    ),
  ),
  post(
    "tomas",
    "2d 3h",
    "Unpopular opinion: the best seat on a night train is the folding one in the corridor.",
    { id: "corridor", likes: 4 },
    reply(
      "samir",
      "worst take of the week and I follow football",
      { id: "worstTake" },
      reply("tomas", "Thank you, I try."),
    ),
    reply(
      "lars",
      "It depends on the train.",
      { isDeleted: true },
      reply("tomas", "It does! Which one did you have in mind?", reply("jonas", "I'd like to know, too.")),
    ),
    reply("nadia", "With a violin case it is the only seat."),
    reply("marta", "Only if there's nobody who needs to pass. There is always somebody who needs to pass."),
  ),
  post(
    "pavel",
    "3d 2h",
    "A question that I can't answer for my daughter: if the moon pulls the sea, why doesn't it pull the soup?",
    { id: "soup", likes: 8, repostedBy: "devika hana" },
    reply(
      "devika",
      "It does! But the soup is small, so both ends of the plate are pulled almost equally. A tide needs an ocean's width.",
      { likes: 6 },
      reply("pavel", "She says: then we need a wider plate.", { likes: 7 }, reply("devika", "Hire her.")),
    ),
    reply("ines", "Mine is thick enough to withstand it."),
    reply("quiet", "I have thought about this all day."),
  ),
  post(
    "wren",
    "1d 6h",
    "only people I follow can answer this one, sorry, last time it got loud: what's your favourite green?",
    { repliesFrom: "following" },
    reply("aiko", "織部釉の緑。 Oribe green, where the glaze pools.", { langs: ["ja", "en"] }),
    reply("hana", "the one old monitors had"),
    reply("marta", "Sea on a cloudy day, ten metres out."),
  ),
  post("ferry", "6h", "The 14:10 leaves from pier 3 today. Pier 2 is taken by a seal.", {
    id: "seal",
    repliesFrom: "nobody",
    likes: 19,
    repostedBy: "marta jonas otto hana tomas",
  }),
  post(
    "marta",
    "4d 5h",
    "Does anybody know what this call is? Three short notes, a pause, then something like a door in need of oil.",
    { id: "call", hiddenReplies: ["callDoor"] },
    reply("samir", "a door", { id: "callDoor" }),
    reply(
      "wren",
      "black guillemot! they do sound like hinges",
      { likes: 3 },
      reply("marta", "That's it! Thank you, Wren. I owe you a fish."),
    ),
    reply("nadia", "An E, slightly flat."),
  ),
  post(
    "marta",
    "6d",
    "Who on the early ferry has a spare thermos? Mine went overboard, with honours.",
    { likes: 3 },
    reply(
      "lotte",
      "I have two. One of them leaks.",
      reply("marta", "I'll take the other one.", reply("jonas", "They both leak. I sold them to her.")),
    ),
    reply("vasko", "Lighthouses are empty thermoses. Think about it."),
  ),
  post("vasko", "8d", "Nobody has ever seen a lighthouse and its keeper in one room.", { id: "lighthouse" }),
  post("jonas", "7d", "I have read this four times and now I'm not sure either.", { quotes: "lighthouse" }),
];
