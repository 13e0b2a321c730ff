import type { Filter } from "nostr-tools/filter";
import { AdditionalKind } from "../../constants/kinds.ts";

export interface QuestionLimits {
  /** Characters of one message. */
  maxMessageLength: number;
  /** In one question. */
  maxFilters: number;
}

/** For what surrounds the filters. */
const FRAME_LENGTH = 200;

const getLength = (filter: Filter) => JSON.stringify(filter).length + 1;

/** Common relays don't know tags with a capital letter, and refuse the whole question for one. */
export const hasCapitalTag = (filter: Filter): boolean =>
  Object.keys(filter).some((name) => /^#[A-Z]$/.test(name));

function splitFilter(filter: Filter, maxLength: number): Filter[] {
  if (getLength(filter) <= maxLength) return [filter];
  const [longest] = Object.entries(filter)
    .flatMap(([name, values]) => (Array.isArray(values) ? [{ name, values }] : []))
    .sort((one, other) => other.values.length - one.values.length);
  if (!longest || longest.values.length < 2) return [filter];
  const { name, values } = longest;
  const middle = Math.ceil(values.length / 2);
  return [values.slice(0, middle), values.slice(middle)].flatMap((part) =>
    splitFilter({ ...filter, [name]: part }, maxLength),
  );
}

const getLimit = ({ limit = Number.POSITIVE_INFINITY }: Filter) => limit;

function pack(filters: Filter[], { maxMessageLength, maxFilters }: QuestionLimits): Filter[][] {
  const maxLength = maxMessageLength - FRAME_LENGTH;
  const questions: Filter[][] = [];
  let length = 0;
  // Many relays take the first filter's limit for the whole question.
  const sorted = filters.toSorted((one, other) => getLimit(other) - getLimit(one) || 0);
  for (const filter of sorted.flatMap((each) => splitFilter(each, maxLength))) {
    const question = questions.at(-1);
    length += getLength(filter);
    if (question && question.length < maxFilters && length <= maxLength) question.push(filter);
    else {
      questions.push([filter]);
      length = getLength(filter);
    }
  }
  return questions;
}

/** Some relays leave private messages out of all other answers in silence, and ask for a login only for these alone. */
const isForMessages = ({ kinds }: Filter): boolean => kinds?.includes(AdditionalKind.GIFT_WRAP) === true;

/** The same question in as many as relays can take: who follows thousands asks for notes of all of them. */
export function splitFilters(filters: Filter[], limits: QuestionLimits): Filter[][] {
  const common = filters.filter((filter) => !hasCapitalTag(filter) && !isForMessages(filter));
  return [common, filters.filter(hasCapitalTag), filters.filter(isForMessages)].flatMap((part) =>
    pack(part, limits),
  );
}
