import type { SocketNotice } from "./workerSockets.ts";

/** The page handles so many in a few milliseconds, and can draw before the next ones. */
const NOTICES_PER_TURN = 64;
/** The same for long ones. */
const CHARACTERS_PER_TURN = 1_000_000;
/** Of one socket, each notice with what it costs besides its text. Whoever sends more than that floods the memory. */
const MAX_CHARACTERS = 100_000_000;
const COST_OF_NOTICE = 1000;

interface Line {
  notices: SocketNotice[];
  characters: number;
}

const countCharacters = ([, , data]: SocketNotice): number => (typeof data === "string" ? data.length : 0);

/** What the page has not been told yet. All sockets have their turn, however much one of them brings. */
export class WaitingNotices {
  /** By socket; the first one is next. */
  readonly #lines = new Map<number, Line>();

  /** False when more than that can't wait. */
  add(notice: SocketNotice): boolean {
    const [id] = notice;
    const line = this.#lines.get(id) ?? { notices: [], characters: 0 };
    this.#lines.set(id, line);
    line.notices.push(notice);
    line.characters += countCharacters(notice) + COST_OF_NOTICE;
    return line.characters <= MAX_CHARACTERS;
  }

  /** What the page is told next. */
  takeTurn(): SocketNotice[] {
    const turn: SocketNotice[] = [];
    let characters = 0;
    for (const [id, line] of this.#lines) {
      // Set anew it comes last, and this loop meets it again.
      this.#lines.delete(id);
      const notice = line.notices.shift();
      if (!notice) continue;
      this.#lines.set(id, line);
      turn.push(notice);
      const length = countCharacters(notice);
      line.characters -= length + COST_OF_NOTICE;
      characters += length;
      if (turn.length >= NOTICES_PER_TURN || characters >= CHARACTERS_PER_TURN) break;
    }
    return turn;
  }

  forget(id: number): void {
    this.#lines.delete(id);
  }
}
