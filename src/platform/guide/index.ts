export { GuideManager, type GuideManagerOptions } from './guide-manager';
export * from './guide-step';
