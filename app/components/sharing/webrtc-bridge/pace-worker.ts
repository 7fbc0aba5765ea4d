/** Sends a message each time when a picture is due. The page says how many milliseconds lie between two of them. */
addEventListener('message', ({ data }: MessageEvent<number>) => {
  setInterval(() => postMessage(null), data);
});
