import { readTalk } from "./talk.ts";

/** People who read amara that night; nobody on the first server follows them. */
export const READERS: [name: string, displayName: string, server: "second" | "mill"][] = [
  ["birk", "Birk", "second"],
  ["calla", "Calla Nwosu", "second"],
  ["dov", "Dov", "second"],
  ["estrid", "Estrid ⚓", "second"],
  ["fabio", "Fabio", "second"],
  ["gwen", "Gwen P.", "second"],
  ["hedda", "Hedda", "second"],
  ["ivo", "Ivo from the lock", "mill"],
  ["jun", "純 Jun", "second"],
  ["kalle", "Kalle", "second"],
  ["lene", "Lene", "mill"],
  ["moss", "moss enjoyer", "second"],
  ["nils", "Nils", "second"],
  ["oriel", "Oriel", "second"],
];

/** Two hundred answers to the post "night", up to five levels deep. Without a name, readers ask and amara answers. */
export const NIGHT = readTalk(`
Is the north pier still there?
> Most of it. The part that is missing was rust anyway.
>> Which part?
>>> The part with the sign that said “solid”.
>>>> I have a photograph of that sign. I am never selling it.
>> ilse: Confirmed from the bridge. The sign left at 21:40, heading east.
How high is the water now?
> Third step. There are nine steps.
>> nadia: It stops at the fifth. Probably. I would not leave a bicycle on the sixth.
>>> Too late about the bicycle.
>>>> jonas: Is it a green one?
>> And when it reaches the ninth?
>>> Then I answer from the café.
What are you wearing? Asking as a person who owns one bad coat.
> Two bad coats.
>> The correct number of bad coats.
Did the last ferry make it?
> It did. One passenger, one dog, forty crates of leeks.
>> otto: I know that dog.
>>> Of course you do.
>> Are the leeks all right?
>>> The leeks are outside, having the time of their lives.
>>>> I will never look at a leek the same way.
Can you hear the bell buoy from where you are?
> Constantly. It has started to sound like advice.
>> What does it say?
>>> “Home. Home. Home.” It has a point.
Who decides that the barrier closes?
> A man called Per, and a phone that nobody else may touch.
>> Has Per closed it?
>>> He is looking at the phone.
>>>> And now?
>>>>> He has put on his hat. That means yes.
>> kalle: Per taught me to swim. If he closes it, stay inside.
Why do they always say “once in a century”? That is the third time since I moved here.
> I asked the harbour office. They said it is a very busy century.
>> hal: “Once in a century” should be read as “again”.
>>> I am putting that in the article.
>> nadia: It means one per cent a year. It never meant that the other years are off.
>>> I wish somebody had explained it like this at school.
>>>> I wish somebody had explained anything like this at school.
Is the archive safe? All those maps!
> oda: Dry so far. I moved the lowest shelf up and the highest shelf sideways.
>> Do you need hands? I am ten minutes away.
>>> oda: Stay where you are. Come tomorrow, there will be blotting paper and cake.
>>>> I am bringing a friend who bakes.
>>>>> sunny: She means me.
What is the strangest thing you have seen float past?
> A wardrobe. Upright. With dignity.
>> Going in or out?
>>> Out. It had clearly made up its mind.
>> Mine was a piano stool, in 2011. Never found the piano.
>>> estrid: The piano is in our cellar. Long story.
>>>> I have time.
>>>>> estrid: It begins with a bet and ends with a staircase that is now wider.
Do you get paid extra for nights like this?
> In soup.
>> Which soup?
>>> Pea. There is a vote under way about the ham.
>>>> Where can I vote?
How do you type with gloves?
> Badly. The word “harbour” has eleven spellings tonight.
>> hal: I have counted nine. Two of them were rather good.
Does the lighthouse still work?
> It does, and so does the server in it. You are looking at it, in a way.
>> greta: We have a second cable, a third cable, and a bucket.
>>> What is the bucket for?
>>>> greta: The first cable.
What do the gulls do in such a wind?
> They stand in a line behind the fish hall, all facing the same way, like people at a bus stop.
>> That is the best sentence of the evening.
>>> The gulls wrote it.
My grandmother says that 1962 was worse. Was it?
> The mark on the customs house is forty centimetres above tonight's. Your grandmother is right.
>> She will be unbearable now.
>>> yusuf: My radio is from 1962. It agrees with your grandmother.
>> Please tell her that a newspaper said so.
>>> She has already told the newspaper.
Is anybody hurt?
> No. One sprained ankle, one wounded pride, both the same man.
>> Thank you for asking that first. Sorry, fourteenth.
What does the harbour smell like right now?
> Diesel, seaweed, and somebody frying onions who believes in tomorrow.
>> onions at eleven at night. respect.
>> That somebody is my brother. He says there is enough for six.
>>> We are nine.
>>>> He is peeling.
How long will it go on?
> nadia: The worst is between two and four. After that it only sounds bad.
>> Is there a difference?
>>> nadia: About thirty centimetres of water.
>> Then I set the alarm to four.
>>> Nobody here has an alarm. We have Per.
Can I see you from the hill? There is a small light by the crane.
> That is me. I am waving.
>> I am blinking with the kitchen lamp.
>>> I see it! Third window?
>>>> Fourth. The third is my neighbour, who now thinks that I signal to smugglers.
>>>>> Tell him the leeks have arrived.
Who pays for the pier?
> That is article four. Tonight is article one.
>> What are two and three?
>>> Two is the barrier. Three is Per's hat.
Have you had to move?
> Twice. I am now on a pallet. It is a good pallet.
>> ivo: Coming from somebody who makes pallets: thank you.
Does your notebook survive this?
> It lives in two plastic bags and writes upside down.
>> It is a pencil that writes upside down.
>>> The notebook would like some credit too.
Why do you do this to yourself?
> Because at the desk I would write “strong winds”. Out here I know that it pushes the rain back up the stairs.
>> I take the question back.
>> reem: Those stairs were built for exactly this. The gap at the left is for the water.
>>> I always thought that the gap was a mistake.
>>>> reem: Everybody does. That is why somebody filled it in 1988.
>>>>> So that is what I am standing in.
What happens to the boats?
> The big ones turn their noses into the wind. The small ones lie on the meadow and pretend to be cows.
>> tomas: There is one between my ferns. It is welcome.
>>> Whose is it?
>>>> tomas: It says “Patience”. No telephone number.
>>>>> That is my aunt's. She will be there in spring.
Is it true that the café stays open?
> It has no door any more, so yes.
>> Oh no.
>>> The door is safe. It was taken off on purpose, as every year, and sleeps in the cellar.
>>>> I have so many questions about this town.
>>>>> Ask them one by one. I have until four.
Which song is in your head?
> The bell buoy. In three-quarter time.
Do you know anybody with a pump?
> Fire station, side entrance, ask for Marit. Bring the pump back.
>> Got it. Thank you! It weighs more than I do.
>>> The handle folds out. Left side.
>>>> This thread has just saved a cellar.
Are you afraid?
> A little. It is useful.
>> Same here, in bed, with tea.
>>> That is the right amount of afraid.
Could you describe the sound to somebody who has never lived by the sea?
> A lorry that never arrives.
>> Oh.
>> For me it is an audience before the play begins.
>>> jun: In my village we said: the sea is reading aloud.
>>>> I would like to live in your village.
>>>>> jun: It is for sale, more or less. Eleven houses, one bus.
What did the committee say about the barrier last year?
> That the next storm will show whether it is needed.
>> Well.
>>> Well.
Will there be school tomorrow?
> The headmaster is next to me, holding a rope. He says no.
>> My daughter wants to marry the headmaster.
>>> He says thank you, and that there will be dictation on Thursday.
>>>> She has changed her mind.
Is that you on the web camera, third from the left?
> Third from the left is a post box. I am fourth.
>> You have the same posture.
What would you eat if you could choose?
> Anything that has never been near the sea.
>> Bread?
>>> sunny: First loaves at five. I keep one for you, and one for Per.
>>>> Per says that he closes the barrier for anybody who brings him bread.
>>>>> That is how it works in every country, I think.
How many of you are out there?
> Eleven, a dog, and a man who came to look for his hat.
>> Did he find it?
>>> He found a better one.
Any news from the south side?
> lene: Water in two streets, nobody in it. The bakery is an island and sells to canoes.
>> Is that allowed?
>>> lene: Who should forbid it? He would need a canoe.
>> Thank you, Lene. Are you dry?
>>> lene: From the knees up.
Does anybody else read this whole thread under a blanket?
> Yes.
>> Yes.
>>> also yes
>>>> moss: The moss under my window says yes.
Could you post a picture?
> I tried. It is very dark, and a little of my thumb.
>> I would hang that up.
What is the first thing you do when you get home?
> Stand in the corridor and drip.
>> And the second?
>>> Write down what I have forgotten to tell you.
It is three. Are you still there?
> Still here. Sixth step. It has stopped talking and started to listen.
>> nadia: That was the peak. From now on it goes down, a hand's breadth an hour.
>>> You can come out from under the table now, Nadia.
>>>> nadia: I was checking the table.
Good morning. Did I miss it?
> You did. The pier is shorter, the sky is pink, and there is bread.
>> Then I missed the right part.
>> estrid: There is also a wardrobe on the beach.
>>> Upright?
>>>> estrid: Upright. With dignity.
Thank you for staying out there for all of us.
> Thank you for asking. It is much warmer when somebody asks.
>> oda: The archive would like to keep this thread. Box 13.
>>> Only if it stays dry.
>>>> oda: It gets a blanket.
`);
