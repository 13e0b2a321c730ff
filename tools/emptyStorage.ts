// Files that run one after another share a browser: what one has left there would sign in the next one.
localStorage.clear();
sessionStorage.clear();
