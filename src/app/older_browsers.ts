// What the app needs and the oldest browsers that it runs in lack. It is loaded before all others.

// Chromium before 116.
AbortSignal.any ??= (signals) => {
  const any = new AbortController();
  for (const signal of signals) {
    const end = () => any.abort(signal.reason);
    if (signal.aborted) end();
    else signal.addEventListener('abort', end, { signal: any.signal });
  }
  return any.signal;
};

// Chromium before 123.
if (!CSS.supports('field-sizing', 'content')) {
  void import('./growing_fields').then(({ growFields }) => growFields());
}

// Chromium before 128.
if (!document.caretPositionFromPoint) {
  void import('./caret_in_field').then(({ caretInField }) =>
    Object.assign(document, { caretPositionFromPoint: caretInField }),
  );
}
