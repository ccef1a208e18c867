// The dialogs that insert, split, join, crop, stamp and label pages.
import { definePlugin } from '../../host/definePlugin';
import { mountDetachedRoot } from '../../kit/dialogs/mountDetachedRoot';
import { DialogHost } from './DialogHost';
import { registerTools } from './tools';

export default definePlugin({
  id: 'page-tools',
  name: 'Page tools',
  version: '1.0.0',
  activate(context) {
    registerTools(context);
    return mountDetachedRoot(<DialogHost />, 'page-tools-root');
  },
});
