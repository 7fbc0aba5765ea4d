/** Shows the client's widgets, on the backgrounds that they are made for. The gallery isn't part of the product. */
import EmberRouter from '@ember/routing/router';
import App from '../../app/app.ts';
import modules from '../../app/modules.ts';
import Gallery from './gallery.gts';

class Router extends EmberRouter {
  location = 'none' as const;
}

const shared = Object.fromEntries(Object.entries(modules).filter(([path]) => !/^\.\/(routes|templates)\//.test(path)));

class GalleryApp extends App {
  modules = { ...shared, './router': { default: Router }, './templates/application': { default: Gallery } } as never;
}

GalleryApp.create();
