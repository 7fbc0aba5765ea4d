const BARS = 8;
/** In ms. */
const PACE = 50;

/** Which bars of the meter are lit, for the strength of each frequency from 0 to 255. */
export function barsFor(levels: Uint8Array) {
  const average = Math.round(levels.reduce((sum, level) => sum + level, 0) / levels.length);
  const lit = Math.round(average / BARS);
  return Array.from({ length: BARS }, (_, index) => index < lit);
}

/** Measures how loud a stream is. Returns how the measuring ends. */
export function followVolume(stream: MediaStream, show: (bars: boolean[]) => void) {
  const audio = new AudioContext();
  const analyser = audio.createAnalyser();
  audio.createMediaStreamSource(stream).connect(analyser);
  const levels = new Uint8Array(analyser.frequencyBinCount);
  const clock = setInterval(() => {
    analyser.getByteFrequencyData(levels);
    show(barsFor(levels));
  }, PACE);
  return () => {
    clearInterval(clock);
    void audio.close();
  };
}
