import { type Message, msg } from "../../../core/i18n/t.ts";

export const QUOTE_POLICIES = {
  public: msg("Anyone can quote"),
  followers: msg("Your followers can quote"),
  nobody: msg("Only you can quote"),
} satisfies Record<string, Message>;

type QuotePolicy = keyof typeof QUOTE_POLICIES;
export const isQuotePolicy = (text: string): text is QuotePolicy => Object.hasOwn(QUOTE_POLICIES, text);
