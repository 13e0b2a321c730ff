export { Emoji } from "../../ui/emoji/Emoji.tsx";
