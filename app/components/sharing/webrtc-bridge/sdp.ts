const OPUS = 'useinbandfec=1';
const VP8_FEEDBACK = 'a=rtcp-fb:96 nack pli';

/** Changes an offer so that it offers stereo sound. The default is mono. */
export function rewriteOffer(sdp: string) {
  return sdp.replace(OPUS, `${OPUS}; stereo=1; sprop-stereo=1; maxaveragebitrate=128000`);
}

/** Adds settings for this device's video encoder to the answer that the box has sent. The box never gets them. */
export function rewriteAnswer(sdp: string, maxQuantization?: number, startBitrate?: number) {
  const limits = [
    `x-google-max-quantization=${maxQuantization}`,
    'x-google-min-bitrate=0',
    `x-google-start-bitrate=${startBitrate}`,
  ].join(';');
  return sdp
    .split('\r\n')
    .flatMap((line) => {
      if (line.startsWith('a=fmtp:')) return line.includes('useinbandfec') ? line : `${line};${limits}`;
      return line.startsWith(VP8_FEEDBACK) ? [line, `a=fmtp:96 ${limits}`] : line;
    })
    .join('\r\n');
}
