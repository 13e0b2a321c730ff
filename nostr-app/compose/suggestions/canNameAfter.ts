/** Their words stand without spaces between them. */
const SCRIPTS_WITHOUT_SPACES = ["Han", "Hira", "Kana", "Bopo", "Thai", "Laoo", "Khmr", "Mymr", "Tibt"];
const WIDE_SIGNS = "\u3000-\u303f\uff00-\uffef";
const SCRIPTS = SCRIPTS_WITHOUT_SPACES.map((script) => `\\p{Script_Extensions=${script}}`).join("");
const PLACE_FOR_NAME = new RegExp(`(?:^|[\\s${SCRIPTS}${WIDE_SIGNS}])$`, "u");

/** Whether a sign behind this text begins the name of a person or an emoji, and not the rest of a mail address or a time. */
export const canNameAfter = (text: string): boolean => PLACE_FOR_NAME.test(text.slice(-2));
