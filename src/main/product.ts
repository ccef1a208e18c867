// The product's name and addresses. No address is settled yet: an empty one is neither offered nor opened.

export const APP_NAME = 'Pellix PDF';
export const WEBSITE = '';
export const DOWNLOAD_PAGE = '';
export const STORE_PAGE = '';
