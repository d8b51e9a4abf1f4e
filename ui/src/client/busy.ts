import { createContext, useContext } from 'react';

// Says to everything below it whether something runs that must come to its end before anything else is begun.
export const Busy = createContext(false);

// What would begin or change something is disabled while this is true.
export const useBusy = () => useContext(Busy);
