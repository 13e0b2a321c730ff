// Files that run one after another share a browser: what one has left there would sign in the next one, or offer it drafts.
localStorage.clear();
sessionStorage.clear();

function deleteDatabase(name: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    // Whoever opens it next waits until it is gone.
    request.onsuccess = request.onblocked = () => resolve();
    request.onerror = () => reject(request.error);
  });
}
const databases = await indexedDB.databases();
await Promise.all(databases.map(({ name }) => name && deleteDatabase(name)));

// Without it this file would be no module, which alone may wait.
export {};
