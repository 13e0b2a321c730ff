import { readTalk } from "./talk.ts";

/** Ten ordinary days, oldest first: what people say between the posts that something happens in. */
export const SMALL_TALK = readTalk(`
ilse: First crossing of the week. Fourteen people, one cello, no sea to speak of.
> tomas: Did the cello pay?
>> ilse: Half. It is under twelve.
nadia: Clothes pegs, yes. Bed sheets, be brave. #weather
hal: “Temporary” on a door that I have known for nine years.
otto: I have smelled every corner of this street and I would like to start again.
rosa: Snails on the tram stop: four. Waiting time for the tram: also four. #snails
> noor: Snails or minutes?
>> rosa: Yes.
greta: New here? The bell icon at the top is quiet by choice. You may leave it like that.
sunny: Somebody has returned the bread knife. No note. Sharper than before.
> jonas: That was the baker's ghost.
>> sunny: Then it works nights, like the rest of us.
amara: Nobody reads the minutes of the building committee. I do. Page 41 has a goat in it.
> hal: I need to know more about the goat.
>> amara: So does the building committee.
oda: A visitor asked whether the archive has “anything with fire”. We talked for a while. He is a stoker.
mei: Paper of the day: a train ticket from 1974, folded into a swan by somebody who was clearly very late.
priya: There is a moss that grows only on north-facing letter boxes. I have found six. I need a seventh. #moss
> tomas: Mine faces north-east. Does it count?
>> priya: Send me a picture and a compass.
lukas: Heute dreht sich alles ums Wasser. Wie jeden Tag, aber heute merkt man es. #mühle
> otto: I like water.
yusuf: Found a station that plays nothing but the sea. It might be a broken station. I am not changing it.
sam: i bought one (1) plant and now i am a person who says good morning to a plant
> tomas: That is how it begins.
>> sam: how does it end
>>> tomas: In an observatory.
wanda: Kawa, deszcz, pół strony. Dobry dzień.
elif: There is no good English word for the sound of slippers on stairs. I have until Friday.
> kenji: In Japanese there are three.
>> elif: Of course there are.
>>> hal: Please don't say “shuffle”. Shuffle is for cards.
noor: Day 12 of learning to whistle. The neighbours have formed opinions.
reem: Measured a window today that is older than the wall around it.
> oda: Which year does it claim?
>> reem: 1711. The wall says 1790. One of them is lying.
>>> oda: I have a drawing. Give me an hour.
pepe: Hay faroles que se encienden cuando pasa alguien. Hoy he pasado tres veces.
brook: Night train, carriage 21. Somebody snores in waltz time.
ilse: Lost: one glove. Found: a different glove. The engine is suspiciously quiet.
nadia: People ask me about next month. I look at tomorrow and feel dizzy. #weather
jonas: Cycled to the mill and back against the wind. Both ways.
> lukas: You could have taken the flour with you.
>> jonas: I did. That was the problem.
sunny: Tip from the night shift: salt the water, not the baker. #baking
amara: The goat belongs to the deputy mayor. I repeat, the goat belongs to the deputy mayor.
> oda: Box 7 has a goat, too. 1931. Same family.
>> amara: The goats or the mayors?
greta: Somebody has reported a sunset as “unrealistic”. I have looked into it. The sunset stays up.
hal: There is a shop that sells “Fresh's eggs”. I have been standing here for some time.
> sam: who is fresh
>> hal: That is exactly the problem.
kenji: 土を休ませるのも仕事のうち。今日は何もしない日。
> mei: I practise this every weekend.
otto: The man with the letters came. I told everybody.
tomas: The big fern has unrolled a leaf overnight. I missed it. I always miss it. #ferns
> nadia: I have a camera that I don't need until the next storm.
>> tomas: I have cake that I don't need at all.
rosa: Number 212 and number 213 have swapped shells. I don't know how, and I am not going to ask. #snails
noor: Can somebody explain tides to me as if I were late for one?
> ilse: The moon pulls, the water comes, the ferry leaves without you.
>> noor: That is very clear, thank you.
oda: The drawing says 1711. The window wins.
> reem: I knew it. The wall has been smug about this for years.
yusuf: Soldered for two hours. It now plays yesterday's news in perfect quality.
elif: Slippers on stairs: I have gone with “slap, slap, sigh”.
> hal: Approved.
lukas: Der Müller von nebenan behauptet, sein Mehl sei feiner. Wir haben eine Waage und viel Zeit.
priya: Found the seventh letter box. It belongs to a lighthouse. Of course it does. #moss
> greta: That is our letter box. Please don't clean it, ever.
>> priya: I would sooner clean the sea.
sam: my plant has a name now. it is gerald. i am not taking questions
> wanda: Does Gerald like music?
>> sam: that is a question
ilse: A passenger asked whether the ferry is “the real one”. I have thought of nothing else since.
brook: Woke up in another country. The coffee costs the same.
nadia: Fog until ten. Whoever has an umbrella may use it as a walking stick. #weather
> ilse: Horn is ready. Sorry in advance.
amara: Interviewed a man who has painted the same bench green for thirty years. He does not like green.
> hal: Then why?
>> amara: “It was that or brown.”
sunny: Twenty baguettes, one of them shaped like a question. Sold it first.
mei: Cut a whole village out of one sheet. There is nobody in it yet. Taking applications.
> sam: gerald would like a balcony
>> mei: Granted.
jonas: New bicycle bell. It is so polite that nobody hears it.
otto: Cat. On a wall. Looking at me. For an HOUR.
> rosa: That is my neighbour's. It also looks at the snails.
greta: Lantern has 31 people now and still only one kettle. We are looking into the kettle.
oda: Somebody has written “not true” in pencil beside an entry of 1898. I spent the day finding out that it is not true. #archives
> amara: Who was it?
>> oda: The same hand wrote the entry.
pepe: El farol de la esquina lleva una semana apagado. Lo echo de menos.
> ilse: The one at our pier has been on since March. We could swap.
hal: “Please do not feed the gulls they are full.” I would not change a thing. I would add a comma, at most.
kenji: 注文の茶碗、十二個のうち十三個できた。
> elif: I read this three times. Twelve ordered, thirteen made?
>> kenji: One of them insisted.
wanda: Kalosze zostały w Krakowie. Ja w Gdyni. Pada.
noor: Day 19 of whistling: one note. But what a note.
yusuf: Bought a box of old tubes. One says “do not use” in three languages. Which one would you try first?
> lukas: The fourth.
reem: A client wants “a small house that looks large from inside and modest from outside”. I have drawn a tent.
tomas: Nobody told me that one can prune too much. Everybody had told me that one can prune too much.
rosa: A snail has crossed district four in eleven days. There was applause. #snails
> noor: How many people applauded?
>> rosa: One, but with both hands.
lukas: Ergebnis: Sein Mehl ist feiner. Meins ist ehrlicher.
> jonas: I have bought both. I have a bicycle full of flour and no opinion.
amara: The bench will be blue from Monday. I am told that there were tears. Good ones.
nadia: Wind from the west, thoughts from the east, meeting somewhere over the car park. #weather
sunny: The sourdough has doubled overnight. So has the electricity bill.
> otto: I would like to meet the sourdough.
brook: The night train stands still in a field. Somebody has opened a window and said good evening to a cow.
> oda: Did it answer?
>> brook: In its way.
elif: “Wash with similar colours.” I have been thinking about that one on a human level.
priya: Office hours today: two students, one question about the exam, forty minutes about lichen on gravestones.
sam: gerald leans to the left. so do i, in a way
hal: My spelling checker suggests “goat” for “goal”. It has been reading Amara.
greta: Kettle two has arrived. It whistles.
> noor: So do I!
ilse: Changed the oil, the filter and my opinion of the previous engineer.
mei: The paper village has a mayor now. She is made of a bus ticket and takes no nonsense.
otto: There was a bird in the bread shop. I was not allowed to help.
> sunny: He helped. We are still finding flour.
jonas: Sunday: bread, bicycle, bath. In that order, I have learned.
oda: Today's visitor brought back a book that was due in 1969. We agreed on a biscuit. #archives
> hal: What was the book?
>> oda: “How to keep promises”.
yusuf: Tube number four works. The neighbours' garage door works, too, whenever I switch it on.
reem: The tent has been approved.
tomas: Rain gauge: 14 mm. Fern gauge: delighted. #ferns
noor: Whistled on the tram. Somebody whistled back. I got off two stops late.
amara: I have been told to write something cheerful for Saturday. It is going to be about the goat.
`);
