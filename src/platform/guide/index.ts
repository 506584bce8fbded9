export { GuideManager } from './guide-manager';
export * from './guide-step';
