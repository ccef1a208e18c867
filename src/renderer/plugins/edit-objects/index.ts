// Edit mode: moving, restyling, cropping and replacing what a page draws.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'edit-objects', name: 'Edit objects', version: '1.0.0', activate() {} });
