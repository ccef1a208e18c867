// Fill & Sign mode: signatures, text, dates and marks.
import { definePlugin } from '../../host/definePlugin';

export default definePlugin({ id: 'fill-sign', name: 'Fill & Sign', version: '1.0.0', activate() {} });
