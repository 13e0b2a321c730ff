/** A window over the middle of this one; null when the browser refuses. A second one of the same name takes its place. */
export function openCenteredPopup(url: string, name: string, width = 520, height = 700): Window | null {
  const { screenX = 0, screenY = 0, innerWidth, innerHeight } = window;
  const left = Math.max(0, screenX + (innerWidth - width) / 2);
  const top = Math.max(0, screenY + (innerHeight - height) / 2);
  const place = `width=${width},height=${height},left=${left},top=${top}`;
  return window.open(
    url,
    name,
    `${place},resizable=yes,scrollbars=yes,menubar=no,toolbar=no,location=no,status=no`,
  );
}
