const BARS = 8;
const PACE_MS = 50;

/** Tells which bars of the meter are lit. `levels` has the strength of each frequency, from 0 to 255. */
function barsFor(levels: Uint8Array) {
  const average = Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length);
  const lit = Math.round(average / BARS);
  return Array.from({ length: BARS }, (_, index) => index < lit);
}

/** Measures how loud a stream is. Returns a function that ends the measuring. */
export function followVolume(stream: MediaStream, show: (bars: boolean[]) => void) {
  const audio = new AudioContext();
  const analyser = audio.createAnalyser();
  audio.createMediaStreamSource(stream).connect(analyser);
  const levels = new Uint8Array(analyser.frequencyBinCount);
  const clock = setInterval(() => {
    analyser.getByteFrequencyData(levels);
    show(barsFor(levels));
  }, PACE_MS);
  return () => {
    clearInterval(clock);
    void audio.close();
  };
}
