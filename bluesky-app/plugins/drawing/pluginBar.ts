/**
 * Says whose words stand below it, on everything that a plugin shows apart from the client's own content. No style of a
 * plugin changes it: see `styles/plugin-bar.css`.
 */
export function createPluginBar(pluginName: string, { onClose }: { onClose?: () => void } = {}): HTMLElement {
  const bar = document.createElement("div");
  bar.className = "plugin-bar";
  const label = document.createElement("span");
  label.textContent = "Plugin: ";
  const name = document.createElement("bdi");
  name.textContent = pluginName;
  label.append(name);
  bar.append(label);
  if (onClose) {
    const button = document.createElement("button");
    button.type = "button";
    button.textContent = "Close";
    button.addEventListener("click", onClose);
    bar.append(button);
  }
  return bar;
}
