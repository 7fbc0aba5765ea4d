import { tracked } from '@glimmer/tracking';
import type { Channels } from './colour.ts';

/** The user can mix this many colours for the highlighter, and as many for all other tools together. */
export const MAX_CUSTOM_COLOUR_COUNT = 6;

/** The colours that the user has mixed: one list for the highlighter, another for everything else. */
export default class CustomColours {
  @tracked customColours: readonly string[] = [];
  @tracked customHighlighterColours: readonly string[] = [];
  customColourLookups = new Map<string, Channels>();

  /** Adds a colour. If `isNew` is false, the user is still mixing it, and it replaces the newest one. */
  save = (colour: string, channels: Channels, isNew: boolean, isHighlighter: boolean) => {
    const list = isHighlighter ? this.customHighlighterColours : this.customColours;
    const replaced = isNew ? undefined : list.at(-1);
    if (isNew ? list.length >= MAX_CUSTOM_COLOUR_COUNT : !replaced) return;
    const changed = [...(isNew ? list : list.slice(0, -1)), colour];
    if (isHighlighter) this.customHighlighterColours = changed;
    else this.customColours = changed;
    this.customColourLookups.set(colour, channels);
    if (replaced && !this.isOffered(replaced)) this.customColourLookups.delete(replaced);
  };

  private isOffered(colour: string) {
    return [...this.customColours, ...this.customHighlighterColours].includes(colour);
  }
}
