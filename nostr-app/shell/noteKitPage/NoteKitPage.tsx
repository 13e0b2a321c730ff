/*
 * Shows sample notes in feeds behind tabs, drawn with the same cards and views as real notes.
 * Loading the module already puts the samples into the client's cache, counts their stats and
 * starts to store the odd profiles, so all of that happens once and not on each render. The page
 * then waits for the profiles, picks a feed from the address and draws its groups inside a mute
 * list that has one more person in it.
 */
import { type ReactNode, use, useMemo, useState } from "react";
import { FilteredNoteCard, NoteCard } from "../../notes/cards/NoteCard.tsx";
import { NoteView } from "../../notes/note/NoteView.tsx";
import { stuffStatsService } from "../../notes/stats/stuffStatsService.ts";
import { MuteListContext, useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { clientService, indexedDbService } from "../../services/singletons.ts";
import { usePageUrl } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import type { SecondaryPageProps } from "../navigation/routes.tsx";
import { answers, mutedPubkey } from "./answerSamples.ts";
import { hostile, hostileProfiles, nestedNotes } from "./hostileSamples.ts";
import { media } from "./mediaSamples.ts";
import { things } from "./thingSamples.ts";
import { words } from "./wordSamples.ts";
import type { NoteSamples } from "./writeSample.ts";
import "./NoteKitPage.css";

/**
 * Each key is at once the label of a tab, its value and the word after "?" in the address, so
 * renaming one changes all three. Their order is the order of the tabs.
 */
const FEEDS = { Words: words, Media: media, Things: things, Answers: answers, Hostile: hostile };
type Feed = keyof typeof FEEDS;
const TABS = (Object.keys(FEEDS) as Feed[]).map((value) => ({ value, label: value, isOwnName: true }));

// No relay has the samples, and some of them name others.
const samples = Object.values(FEEDS).flatMap((feed) => feed.flatMap(({ notes }) => notes));
// The nested notes are added apart from the feeds because only the outermost is in one. The inner
// ones have to be found when it quotes them.
for (const event of [...nestedNotes, ...samples]) clientService.addEventToCache(event);
stuffStatsService.updateStuffStatsByEvents(samples);
/**
 * The promise is made outside the component because use() needs the same one on every render. As
 * allSettled never rejects, a profile that can't be stored doesn't keep the page from showing.
 */
const profilesStored = Promise.allSettled(hostileProfiles.map(indexedDbService.putReplaceableEvent));

/**
 * Every kind of note, well filled, sparse and broken, and notes of people who mean harm. Only the practice build shows
 * it, at "/kit/notes", or with one of the feeds at first at "/kit/notes?Hostile".
 */
export function NoteKitPage({ index, ref }: SecondaryPageProps) {
  use(profilesStored);
  const { search } = usePageUrl();
  // The match is exact: "?Hostile" opens that feed, while "?hostile" or an empty search falls back
  // to Words. It is read only for the first render, so a later change of the address doesn't
  // switch the tab.
  const [feed, setFeed] = useState(() => TABS.find(({ value }) => search === `?${value}`)?.value ?? "Words");
  return (
    <SecondaryPageLayout index={index} ref={ref} title="Kinds of notes" displayScrollToTopButton>
      <Tabs tabs={TABS} value={feed} onTabChange={setFeed} />
      <WithMutedPerson>
        {FEEDS[feed].map((group) => (
          <SampleGroup key={group.title} {...group} />
        ))}
      </WithMutedPerson>
    </SecondaryPageLayout>
  );
}

/**
 * Adds the muted sample author for the notes below it only. The set is copied first, so the user's
 * own mute list stays as it is.
 */
function WithMutedPerson({ children }: { children: ReactNode }) {
  const muteList = useMuteList();
  // Without the memo each render would make a new context value, and everything that reads the
  // mute list would render again.
  const value = useMemo(
    () => ({ ...muteList, mutePubkeySet: new Set([...muteList.mutePubkeySet, mutedPubkey]) }),
    [muteList],
  );
  return <MuteListContext value={value}>{children}</MuteListContext>;
}

/**
 * Titles serve as keys of the groups and event ids as keys of the notes, so neither may occur
 * twice in the same list.
 */
function SampleGroup({ title, notes, areFull = false }: NoteSamples) {
  return (
    <section className="note-kit">
      <h2>{title}</h2>
      {notes.map((event) => {
        if (areFull) return <NoteView key={event.id} event={event} className="note-kit-full" showFull />;
        const Card = isRepostEvent(event) ? FilteredNoteCard : NoteCard;
        return <Card key={event.id} event={event} />;
      })}
    </section>
  );
}
