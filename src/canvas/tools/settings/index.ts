/**
 * What the canvas tools and their plug-ins share: names of messages and steps, sizes and colours. The two configurations
 * may be changed by the page before it makes its first canvas; everything else stays as it is.
 */

export * from './edit-plugins';
export * from './guide-lines';
export * from './node-editor';
export * from './text-editor';
