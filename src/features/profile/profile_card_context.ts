import { createContext, useContext } from 'react';
import type { ProfileCard } from './profile_card';

export const ProfileCardContext = createContext<ProfileCard | undefined>(undefined);

export function useProfileCard(): ProfileCard {
  const card = useContext(ProfileCardContext);
  if (!card) throw new Error('no profile card around a view that belongs onto one');
  return card;
}
