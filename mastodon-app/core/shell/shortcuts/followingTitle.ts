import { msg } from "../../i18n/t.ts";

/** The timeline of those whom the user follows; many languages say that otherwise than "I follow this person". */
export const FOLLOWING_TITLE = msg("Following", "following.title");
