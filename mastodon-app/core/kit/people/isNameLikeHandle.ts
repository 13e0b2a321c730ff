import { getInterfaceLanguage } from "../../i18n/catalogRuntime.ts";
import { attempt } from "../../util/attempt.ts";
import { isSameWord } from "../../util/isSameWord.ts";
import { memoize } from "../../util/memoize.ts";

const getCollator = memoize(
  (locale: string): Intl.Collator =>
    attempt(() => new Intl.Collator(locale || undefined, { sensitivity: "base" })) ?? new Intl.Collator(),
);

interface Named {
  acct: string;
  username: string;
  displayName: string;
}

/** Whether a display name says just what the handle says, so that one of them is enough: "Ann :cat:" and "@ann". */
export function isNameLikeHandle({ acct, username, displayName }: Named, isShort = false): boolean {
  const user = username.toLowerCase().trim();
  const name = displayName.toLowerCase().trim();
  const bareName = name.replace(/:[\w+-]+:/g, "").replace(/\s+/g, "");
  // Only ornaments go: letters of other alphabets look like these, and the rest of such a name would be somebody else's.
  const reducedName = bareName.replace(/[^\p{L}\p{Nd}@.]/gu, "");
  if (reducedName === acct.toLowerCase()) return true;
  if (isShort) return false;
  return (
    [name, bareName, reducedName].includes(user) ||
    isSameWord(user, bareName, () => getCollator(getInterfaceLanguage()))
  );
}
