/** Browsers from before 2024 lack this function. Many tablets in schools get no newer browser. */
Promise.withResolvers ??= function withResolvers<Value>(this: PromiseConstructor) {
  const settlers = {} as Omit<PromiseWithResolvers<Value>, 'promise'>;
  const promise = new Promise<Value>((resolve, reject) => Object.assign(settlers, { reject, resolve }));
  return { ...settlers, promise };
};
