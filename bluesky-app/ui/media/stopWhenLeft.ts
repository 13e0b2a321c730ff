import type { Connection } from "../drawing/connection.ts";

/** Nobody can silence a player any more once its page or tab was left, or a warning covers it again. */
export function stopWhenLeft(player: Element, connection: Connection, stop: () => void): void {
  connection.listen(window, "page-transition", stop);
  const observer = new ResizeObserver(() => {
    if (player.getClientRects().length === 0) stop();
  });
  observer.observe(player);
  connection.add(() => observer.disconnect());
}
