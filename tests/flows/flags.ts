/**
 * Lets the browser encode video in one thread. Several threads wait for each other in busy loops. Beside other flows,
 * these took most of the processor, and half of the pictures never left.
 */
export const ONE_ENCODER_THREAD = '--force-fieldtrials=WebRTC-VideoEncoderSettings/encoder_thread_limit:1/';
