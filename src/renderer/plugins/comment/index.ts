// Comment mode: marking, drawing, notes and their replies.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'comment', name: 'Comment', version: '1.0.0', activate() {} });
