import { createContext, useContext } from 'react';

/** True while the tab bar stands in a strip at the side of the window, so that nothing floats at its foot. */
export const TabBarDockedContext = createContext(false);

export function useTabBarDocked(): boolean {
  return useContext(TabBarDockedContext);
}
