import { guardWindow } from './transport/browser-guards';

// For pages without a bridge: the window's own, and those of others.
guardWindow();
