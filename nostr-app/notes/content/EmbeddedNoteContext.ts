import { type ComponentType, createContext } from "react";
import { NoteLink } from "../contentPreview/NoteLink.tsx";

/**
 * What draws a note that a text refers to. Cards of notes are made of such texts themselves and so can't be imported
 * here: who has them hands them in. Until then it is a link.
 */
export const EmbeddedNoteContext = createContext<ComponentType<{ noteId: string }>>(NoteLink);
