/** As a web site the client has a service worker; inside a host app, which serves its own scheme, it has none. */
export function registerWorker(): void {
  if (!("serviceWorker" in navigator) || !/^https?:$/.test(location.protocol)) return;
  const register = () => {
    navigator.serviceWorker.register("./serviceWorker.js").catch((error: unknown) => {
      console.warn("[main] No service worker:", error);
    });
  };
  if (document.readyState === "complete") register();
  else addEventListener("load", register, { once: true });
}
