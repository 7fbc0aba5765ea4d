import PhotoSwipe from 'photoswipe';
import 'photoswipe/style.css';

const WIDTH = 1920;
const HEIGHT = 1080;

/** Shows pictures in the full size of the window, beginning with the picture at `index`. */
export function openGallery(addresses: string[], index: number) {
  const dataSource = addresses.map((src) => ({ height: HEIGHT, src, width: WIDTH }));
  const gallery = new PhotoSwipe({ dataSource, index, zoom: false });
  gallery.init();
  return gallery;
}
