import { registerDestructor } from '@ember/destroyable';
import { tracked } from '@glimmer/tracking';
import type { SafeString } from '@ember/template';
import { uuid } from '../../../lib/util/uuid.ts';
import type { Background } from '../../../lib/whiteboard/board.ts';
import type { GridType } from '../../../lib/whiteboard/grids.ts';
import { loadPicture } from '../../../lib/whiteboard/pictures.ts';
import type { OpaqueFile } from '../../../services/platform/index.ts';
import type RouteWhiteboard from './index.gts';

export interface CustomBackgroundImage {
  id: string;
  createdAt: number;
  /** The file in which the installed application keeps the picture for the next visit. Is null where it can't. */
  file: OpaqueFile | null;
  src: string;
}

export type Choice =
  | { type: 'grid'; grid: GridType | null }
  | { type: 'diagram'; section: string; src: string }
  | { type: 'image'; image: CustomBackgroundImage };

interface Plan {
  /** The background's name in the question whether all boards should get it. */
  name: string;
  question: SafeString;
  losesDrawing: boolean;
  load: () => Promise<Background>;
}

const CACHE_LIMIT = 50;
const PAGE_LIMIT = 50;
const PAGE = { width: 1920, height: 1080 };

const beginOf = (bytes: Uint8Array) => new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
const isPdf = (bytes: Uint8Array) => beginOf(bytes).includes('%PDF-');
const isSvg = (bytes: Uint8Array) => beginOf(bytes).trimStart().startsWith('<') && beginOf(bytes).includes('<svg');

/**
 * Keeps the user's own background pictures and the background that the user has picked, and applies it to the boards.
 */
export default class Backgrounds {
  @tracked images: readonly CustomBackgroundImage[] = [];
  /** While this is null, the picker marks "blank", but applying it changes nothing. */
  @tracked choice: Choice | null = null;

  #isRestored = false;

  constructor(private screen: RouteWhiteboard) {
    registerDestructor(screen, () => this.images.forEach(({ src }) => URL.revokeObjectURL(src)));
  }

  apply = (toAll: boolean) => {
    const { choice, screen } = this;
    screen.toggleBackgroundDialog();
    if (!choice || !screen.boards) return;
    const { explanationStyle, t } = screen;
    const { load, losesDrawing, name, question } = this.planFor(choice);
    const onConfirm = () =>
      void screen.inTurn.perform(async (boards) => {
        try {
          const background = await load();
          await (toAll ? boards.setBackgroundOfAll(background) : boards.setBackground(background));
        } catch (error) {
          screen.logger.warn('failed to load the background', { error });
        }
      });
    const text = toAll
      ? t('route_whiteboard.apply_background_to_all_dialog_description_html_icu', {
          backgroundType: name,
          explanationStyle,
          htmlSafe: true,
        })
      : question;
    const asks = toAll ? screen.isDrawnOn : losesDrawing && screen.boards.isDrawnOn;
    screen.confirm({ about: 'background', text, onConfirm }, asks);
  };

  private planFor(choice: Choice): Plan {
    const { boards, explanationStyle, t } = this.screen;
    const texts = { explanationStyle, htmlSafe: true } as const;
    if (choice.type === 'grid') {
      const paper = choice.grid ? 'paper' : 'blank';
      return {
        name: `${paper} background`,
        question: t('route_whiteboard.background_confirm_message_paper_html_icu', { ...texts, paper }),
        losesDrawing: boards?.picture !== null,
        load: () => Promise.resolve(choice.grid),
      };
    }
    if (choice.type === 'diagram') {
      const { section: diagram, src } = choice;
      return {
        name: `${diagram} background`,
        question: t('route_whiteboard.background_confirm_message_diagram_html_icu', { ...texts, diagram }),
        losesDrawing: true,
        load: () => loadPicture(src),
      };
    }
    return {
      name: 'background image',
      question: t('route_whiteboard.background_confirm_message_image_html_icu', texts),
      losesDrawing: true,
      load: () => loadPicture(choice.image.src),
    };
  }

  // The user's own pictures

  openNewImage = () =>
    this.screen.stayOpenDuring(async () => {
      const { logger, notifications, platform, t } = this.screen;
      try {
        const file = await platform.openFile('picture');
        if (!file) return;
        const src = await this.read(file);
        // Most browsers can't show the photos of an iPhone. Such a photo would be an empty tile, also on later visits.
        await loadPicture(src);
        const stored = platform.supportsCachedBackgroundImages ? await platform.cacheBackgroundImageFile(file) : null;
        this.choice = await this.add(src, stored);
      } catch (error) {
        logger.error('openNewImage', { error });
        notifications.showWarning(t('service_play_content.file_support_error_notification'));
      }
    });

  /** Adds the pages of a PDF as pictures, but at most the first 50. */
  openNewPdf = () =>
    this.screen.stayOpenDuring(async () => {
      const { logger, notifications, platform, t } = this.screen;
      try {
        const file = await platform.openFile('pdf');
        if (!file) return;
        const { buffer } = await platform.getFileData(file);
        if (!isPdf(buffer)) throw new Error('no PDF');
        const { pdfPages } = await import('../../../lib/pdf/index.ts');
        const skip = (error: unknown) => logger.warn('error converting pdf page', { error });
        let latest = this.choice;
        for await (const { jpeg, number } of pdfPages(buffer, PAGE, skip)) {
          if (this.screen.isDestroying) return;
          if (number > PAGE_LIMIT) break;
          const stored = platform.supportsCachedBackgroundImages ? await platform.cacheBackgroundImageBlob(jpeg) : null;
          const page = await this.add(URL.createObjectURL(jpeg), stored);
          // Mark the added PDF page as the chosen background, unless the user has picked another background meanwhile.
          if (this.choice === latest) this.choice = latest = page;
        }
      } catch (error) {
        logger.error('openNewPdf', { error });
        notifications.showWarning(t('route_whiteboard.invalid_pdf'));
      }
    });

  /** Removes a picture. If it was the user's choice, the picture after it becomes the choice, if there is one. */
  remove = async (image: CustomBackgroundImage) => {
    const place = this.images.indexOf(image);
    this.images = this.images.filter((other) => other !== image);
    if (this.choice?.type === 'image' && this.choice.image === image) {
      const next = this.images[place];
      this.choice = next ? { type: 'image', image: next } : null;
    }
    URL.revokeObjectURL(image.src);
    if (!image.file) return;
    try {
      await this.screen.platform.removeCachedBackgroundImage(image.file);
    } catch (error) {
      this.screen.logger.warn('removeCustomBackgroundImage', { error });
    }
  };

  /** Adds a picture. Where pictures are stored, the oldest makes room for it. */
  private async add(src: string, file: OpaqueFile | null): Promise<Choice> {
    const [oldest] = this.images;
    if (file && oldest && this.images.length >= CACHE_LIMIT) await this.remove(oldest);
    const image = { createdAt: Date.now(), file, id: uuid(), src };
    this.images = [...this.images, image];
    return { type: 'image', image };
  }

  private async read(file: OpaqueFile) {
    // Copy the picture into the page's memory. If a board contained a picture with an address on the disk, the browser
    // would not let the page save the board.
    const { blob, buffer } = await this.screen.platform.getFileData(file);
    // Browsers recognise all pictures by their content, but not SVG.
    const picture = isSvg(buffer) ? new Blob([blob], { type: 'image/svg+xml' }) : blob;
    return URL.createObjectURL(picture);
  }

  /** Reads the pictures of earlier visits. Is called when the user opens the picker, because they need much memory. */
  async restore() {
    const { logger, platform } = this.screen;
    if (this.#isRestored || !platform.supportsCachedBackgroundImages) return;
    this.#isRestored = true;
    const files = await platform.getCachedBackgroundImages();
    const read = async (file: OpaqueFile) => {
      try {
        const createdAt = Number(await platform.getFileModifiedAt(file));
        return [{ createdAt, file, id: uuid(), src: await this.read(file) }];
      } catch (error) {
        logger.warn('a stored background cannot be read', { error });
        return [];
      }
    };
    const restored = await Promise.all(files.map(read));
    if (this.screen.isDestroying) {
      for (const { src } of restored.flat()) URL.revokeObjectURL(src);
      return;
    }
    this.images = [...restored.flat(), ...this.images].sort((one, other) => one.createdAt - other.createdAt);
  }
}
