/** What the value widgets have in common. */
export interface WidgetProps<T = any> {
  value?: T;
  /** Called with the new value; the widget shows itself busy while a returned promise is pending. */
  handler?: (...values: any[]) => unknown;
  debounceTime?: number;
  eventTracker?: (value: T) => void;
  digits?: number;
  multiState?: boolean;
  borderLess?: boolean;
  themeMode?: string;
}
