import { mixedPage } from '../../support/fixtures/objectFixture';
import { law } from '../law';

export const laws = [law('content.objects', { file: mixedPage, args: ({ docId, pageId }) => ({ docId, pageId }) })];
