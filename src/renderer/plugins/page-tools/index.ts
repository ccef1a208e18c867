// The dialogs that insert, split, join, crop, stamp and label pages.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'page-tools', name: 'Page tools', version: '1.0.0', activate() {} });
