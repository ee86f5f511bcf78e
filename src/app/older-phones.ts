/** What iOS 15 and the web views of phones that get no new ones lack; the rest of the client uses it as it is. */

URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base));
  } catch {
    return false;
  }
};

AbortSignal.timeout ??= (milliseconds) => {
  const abort = new AbortController();
  setTimeout(() => abort.abort(), milliseconds);
  return abort.signal;
};
