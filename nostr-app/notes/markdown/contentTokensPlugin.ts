/*
 * Cuts the texts of a Markdown tree at invoices, hashtags and emoji codes, and puts a widget named
 * after the token's type in place of each, with the written token as its value.
 */
import type { Root } from "mdast";
import { cutText } from "../tokens/parseContent.ts";
import { emojiParser, hashtagParser, invoiceParser } from "../tokens/parsers.ts";
import { createWidget, replaceTexts } from "./replaceTexts.ts";

const PARSERS = [invoiceParser, hashtagParser, emojiParser];

/** Makes invoices, hashtags and custom emoji of what looks like them. */
export const contentTokensPlugin = (root: Root): void =>
  replaceTexts(root, (text) =>
    cutText(text, PARSERS).map(({ type, data }) =>
      type === "text" ? { type, value: data } : createWidget(type, data, { value: data }),
    ),
  );
