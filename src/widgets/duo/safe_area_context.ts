import { createContext } from 'react';

/** True inside a `DuoSafeArea`: the sides that the system covers are no concern of the views there. */
export const SafeAreaContext = createContext(false);
