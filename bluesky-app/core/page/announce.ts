let place: HTMLElement | null = null;

/** Tells those who listen to the page what others see happen on it. */
export function announce(text: string): void {
  if (!place?.isConnected) {
    place = document.createElement("div");
    place.className = "visually-hidden";
    place.role = "status";
    document.body.prepend(place);
  }
  // The same words said twice are news again only as another element.
  const line = document.createElement("p");
  line.textContent = text;
  place.replaceChildren(line);
}
