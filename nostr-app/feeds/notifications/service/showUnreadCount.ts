const TITLE = "Corvane";
const ICON_URL = "/favicon.ico";
const MIN_ICON_SIZE = 32;

function setIcons(url: string): void {
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel*="icon"]')) link.href = url;
}

/** The site's icon with a red dot in its corner; none where nothing can be drawn. */
function drawDottedIcon(icon: HTMLImageElement): string | undefined {
  const size = Math.max(icon.width, icon.height, MIN_ICON_SIZE);
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [size, size];
  const context = canvas.getContext("2d");
  if (!context) return undefined;
  context.drawImage(icon, 0, 0, size, size);
  const radius = 0.16 * size;
  context.beginPath();
  context.arc(size - radius - 6, radius + 6, radius, 0, 2 * Math.PI);
  context.fillStyle = "#FF0000";
  context.fill();
  return canvas.toDataURL("image/png");
}

/** Tells in the window's title and on the site's icon how much is unread. Returns what drops an icon still to come. */
export function showUnreadCount(count: number): () => void {
  document.title = count > 0 ? `(${count >= 10 ? "9+" : count}) ${TITLE}` : TITLE;
  if (count === 0) {
    setIcons(ICON_URL);
    return () => {};
  }
  const icon = new Image();
  icon.onload = () => {
    const dotted = drawDottedIcon(icon);
    if (dotted) setIcons(dotted);
  };
  icon.src = ICON_URL;
  return () => {
    icon.onload = null;
  };
}
