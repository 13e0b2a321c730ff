/** Two hundred answers to one question; each line is an answer, and one after "↳" answers the line before it. */
export const readingAnswers = `
A lighthouse novel in which nothing happens, beautifully.
The manual of my new oven, and I cried at the end.
A history of salt that made me thirsty for three days.
↳ I know that one! The chapter on herring stays with you.
↳ The herring deserved better.
Four hundred pages about a hedge. I want four hundred more.
My daughter's first chapter book, read to me, with voices.
A detective story where the detective is right on page nine and nobody listens.
海辺の町の古書店の話。最後の一行で全部ひっくり返った。
↳ タイトル教えてください！
↳ 店主の名前がタイトルです。それ以上は言えません。
Poems about motorways, which sounds bad and is not.
The one with the whale. Yes, all of it. Yes, also the chapter about rope.
↳ The rope chapter is the good one.
↳ Finally, somebody says it.
A cookbook, cover to cover, like a thriller.
رواية قصيرة عن ساعي بريد يقرأ الرسائل قبل تسليمها.
↳ أضفتها إلى القائمة، شكرًا!
Nothing. I read the first page of six books and all of them were winter.
A biography of a river written by somebody who clearly fell in.
A love story told entirely in parking tickets.
↳ This cannot be real.
↳ It is real and I wept at number forty-one.
Re-read my school diary. The villain was me.
A guide to mosses. I now see moss everywhere. Help.
↳ Welcome. We meet on Sundays, low to the ground.
Short stories, each one shorter than the last, the final one a comma.
एक पुरानी डायरी जैसा उपन्यास, जिसमें बारिश भी एक पात्र है।
The book everyone hated last month. I loved it and will not be taking questions.
↳ One question.
↳ No.
A ghost story, at noon, in full sun, still regretted it.
An atlas. Spoiler-free summary: it's mostly water.
Three comics about a bear who runs a bank.
A memoir by a piano tuner who is slowly going deaf and gets better at his work.
The instructions for a tent, twice, in the rain.
A thriller I had already read, it turns out, on page 310.
↳ Happens to me with the same thriller every summer.
A very old book on bees that calls every bee "sir".
Half a book. The dog finished the other half.
↳ Woof.
↳ Otto, we talked about this.
A novel about lifts that goes up and down exactly as much as you'd want.
Essays on boredom; put them down often; approved.
A family saga with a family tree in front that lies to you.
My neighbour's manuscript. It is good. I am so relieved.
↳ The best possible outcome.
The Summer Book again, because it was summer and again.
A book about knots, and I am typing this with one hand.
短篇集、全部で百ページ。なのに一週間かかった。
A story about a clock that is always honest and a village that is not.
Two pages a night for a year. Done. What do I do now?
↳ The next one has four hundred thousand pages, enjoy.
A travel book from 1911 by somebody who hated travelling.
The one you all told me to read. You were right. Stop looking at me.
A children's book about a lost mitten that is really about debt.
↳ They always are.
An academic book on queues. Waited three weeks for it.
Everything the library had on owls. The library had one thing on owls.
A courtroom drama in which the defendant is a bridge.
A book of letters between two people who never agree on the date.
Sci-fi with a kind robot, an unkind moon and excellent soup.
↳ I come to sci-fi for the soup.
A gardening diary whose author plainly loses to the slugs.
The user agreement of my phone. Dark. Unresolved. There will be a sequel.
↳ The sequel arrives every Tuesday.
Short novel, long train, wrong station, no regrets.
A biography of a typeface, set in a different typeface. Scandal.
A play about a dinner where nobody eats; I was starving.
كتاب عن تاريخ القهوة، مع ثلاثة فناجين في كل فصل.
A mystery set on a ferry, and they got the timetable wrong.
↳ We read it too. There is no 14:10 on Sundays.
↳ Case closed.
A fantasy with a map so good that I skipped the words.
Grandmother's recipe cards. The handwriting is the plot.
A book about silence, loudly recommended by everyone at work.
Finished? I finished a sandwich.
A football memoir. He scores. He explains how he scores. He scores again.
Eleven chapters about one afternoon; I needed a nap after the tenth.
A study of ice that is secretly a study of my aunt.
A rulebook for a board game nobody in this house will play with me.
↳ I'll play.
↳ Thursday, seven, bring a sharp pencil.
A novel without the letter e; it was "odd but fun".
A diary of a lighthouse keeper's cat. The cat is unimpressed.
एक कविता संग्रह, जिसे ज़ोर से पढ़ना पड़ा ताकि पड़ोसी भी सुन सकें।
A romance between two rival cheesemakers. Ripe.
↳ I see what you did.
The dictionary's letter Q. Short, tense, lots of u.
A book on sleep. Took me a month because it works.
Old magazines from the attic; the future was going to be so round.
A spy novel where everybody is too polite to spy.
A history of maps with one page upside down, surely on purpose.
↳ Page 88? Mine too!
A novel my mother hid from me when I was twelve. Fair.
The big one about the war. I need a small one about ducks.
↳ I have a small one about ducks.
↳ Please.
A whodunit where I was sure it was the gardener. The gardener was also sure.
A story collection by a bus driver, all of them end on time.
A ridiculous book about a serious goose.
A serious book about ridiculous people.
↳ You two should swap.
A biography that forgives everybody, including the reader.
最後の章だけ、まだ読めずにいる。終わってほしくない。
↳ わかる。私は二年寝かせています。
A manual of sign painting. My letterbox has never looked better.
Book three of five, don't tell me anything, don't even look at me.
A pamphlet on toads found in a church. Ten out of ten.
A climbing memoir. My palms were wet from page one.
↳ The chapter on the descent! I had to stand up.
A slim book on grief that was exactly as thick as I could manage.
↳ Sending you something warm.
↳ Thank you. It helped more than the casserole.
A novel about a strike at a button factory. Held together well.
An old star catalogue. Some of them have moved.
A tale of two brothers and one bicycle.
↳ Who gets the bicycle?
↳ No spoilers!
Every plaque in the harbour museum. It counts.
Finished a crossword book; the last clue was "finished".
A cosy crime so cosy that nobody died.
A book of apologies by a retired referee.
A horror story about damp. Too close to home, which is damp.
قصة عن بيت يتذكر سكانه. بكيت قليلًا.
The new translation of the old poem; the sea is still wine-dark, the jokes are new.
A book I found on a bench and left on the next bench.
↳ I think I have it now.
↳ Keep it moving!
A guide to birdsong, read aloud, badly, to birds.
↳ How did they take it?
↳ A wren corrected my vowels.
A business book. Summary: talk to people.
A very slow novel about a very fast horse.
A comic about tax that taught me tax.
An anthology of last lines. I've ruined forty novels for myself.
A novel set in one lift. It gets stuck. So did I.
A cookbook for one, read by two, in bed.
A history of windows; saw right through the thesis.
↳ Out.
A pocket guide to clouds. It has been raining, so: revision.
↳ Stratus again here. Always stratus.
A saga about sheep. The sheep are the sane ones.
The complete letters of somebody who should have phoned.
Nine stories by nine sisters, each blaming a different one.
A picture book with no words; my son read it to me twice, differently.
A book on chess openings. I still lose in the endings.
A tiny book on tea, steeped four minutes.
An epic. My wrists hurt.
A book about a man who buys a boat. Do not buy a boat.
↳ Too late.
↳ Too late here as well.
चाय पर एक किताब, चाय के साथ। और क्या चाहिए?
A philosophical novel; the dog in it understands everything.
↳ Correct.
A slim volume on handwriting that I annotated illegibly.
A novel in emails. Subject line of the year.
A book of riddles. My answer to all of them: "a coffin?" Often right.
A history of my own street. Number 14, we need to talk.
A heist story with a floor plan, my favourite kind of story.
The one with the unreliable narrator. Or so he says.
A book of weather records. 1987, what were you doing?
↳ Everything at once.
Two hundred pages of a train journey and I never looked out of my own window.
A debut about a choir that can't stand its soprano.
A field guide I take to the field and never open.
Stories from a night shift, read on a night shift.
↳ Solidarity from the bakery.
A fairy tale retold by the wolf's lawyer.
A book whose last page was missing. Best ending in years.
My own novel, at last, with a red pen. Ouch.
↳ That takes courage. Well done.
Nothing yet, but I bought four.
↳ That is also a hobby.
↳ It is a different hobby.
The programme of a concert, six times, during the concert.
A small book about the colour grey. Fifty was never enough.
A treatise on soup spoons. Deeper than expected.
A geology primer; every stone on my desk now has a name and an age.
An old novel about a new bridge, read on the new bridge, which is now old.
A book about moths, by lamplight, with guests.
Three hundred pages on one painting. I went to see it. It's tiny.
↳ They always hang it next to the enormous one.
A fisherman's log: wind, fish, wind, wife, wind.
A novel about neighbours who share a wall and nothing else.
A history of pockets. I am furious.
↳ Every woman I know, after that book.
A lovely one about a bad year.
The book my students hid in my bag. It was about me. It was kind.
↳ I'd frame it.
A novel in which the translator argues in the footnotes, and wins.
A guide to night trains that no longer run.
↳ Two of them are back! I'll send you the times.
↳ You have made my whole week.
A detective who solves crimes by queueing.
A book about bells. It rang true.
↳ Please leave the club.
↳ I'll get my coat.
A story about the last phone box in a valley.
A library book with somebody's shopping list inside; finished both.
Two plays and a radiator manual. The manual had the better second act.
A novel about an island that is slowly forgetting its name.
`
  .trim()
  .split("\n");
