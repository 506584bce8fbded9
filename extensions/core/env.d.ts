/** Given by the build: the version of the set that the application brings. */
declare const EXTENSION_VERSION: string;
