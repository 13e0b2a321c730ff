/*
 * Packs questions to the same relay into shared requests and hands each question its own part of
 * the answer. A batch from the loader is split by relay into groups, each group becomes one fetch,
 * and the events that come back are matched again with the filters of each question. New events
 * also go straight to `onevent`, before the whole answer is there.
 */
import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import type { ClientService } from "../../services/client/clientService.ts";
import { createLoader } from "../../services/util/loader.ts";

/** Some relays refuse a question with more. */
const MAX_FILTERS = 10;
const GATHER_FOR_MS = 100;

interface Question {
  url: string;
  filters: Filter[];
}

function splitByRelay(questions: readonly Question[]): Question[][] {
  const groups: Question[][] = [];
  const open = new Map<string, { group: Question[]; filterCount: number }>();
  for (const question of questions) {
    const { url, filters } = question;
    let place = open.get(url);
    // Questions with 4, 4 and 4 filters for one relay: the first two share a group of 8, the third
    // would make 12 and opens a new one. A question is never split.
    if (!place || place.filterCount + filters.length > MAX_FILTERS) {
      place = { group: [], filterCount: 0 };
      open.set(url, place);
      groups.push(place.group);
    }
    place.group.push(question);
    place.filterCount += filters.length;
  }
  return groups;
}

/** What is asked of a relay at about the same time goes there together: it counts questions, and may refuse many. */
export function createSharedQuestions(
  client: Pick<ClientService, "fetchEvents">,
  onevent: (event: NostrEvent) => void,
) {
  async function ask(group: Question[]): Promise<NostrEvent[] | undefined> {
    let hasAnswer = false;
    // A group has a single relay, so the first question's URL stands for all.
    const urls = group.slice(0, 1).map(({ url }) => url);
    const onanswer = () => {
      hasAnswer = true;
    };
    const filters = group.flatMap((question) => question.filters);
    const events = await client.fetchEvents(urls, filters, { onevent, onanswer });
    // An empty list alone wouldn't tell a relay that knows nothing from one that stayed silent:
    // silence gives undefined.
    return hasAnswer ? events : undefined;
  }

  return createLoader<Question, NostrEvent[] | undefined>({
    gatherFor: GATHER_FOR_MS,
    getCacheKey: ({ url }) => url,
    loadEach(questions) {
      const answers = new Map<Question, Promise<NostrEvent[] | undefined>>();
      for (const group of splitByRelay(questions)) {
        const answer = ask(group);
        for (const question of group) {
          // The events of a group are mixed. One that fits several questions goes to each of them.
          const own = answer.then((events) =>
            events?.filter((event) => matchFilters(question.filters, event)),
          );
          answers.set(question, own);
        }
      }
      // Grouping changes the order, so the answers are put back in that of the questions.
      return questions.map((question) => answers.get(question) ?? Promise.resolve(undefined));
    },
  });
}
