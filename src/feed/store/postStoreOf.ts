import { choicesOf } from '@/app/choices/Choices';
import { inSession, ofSession } from '@/app/session/Session';
import { peopleOf } from '@/people/People';
import { PostStore } from './PostStore';

export const postStoreOf = ofSession((services) => new PostStore(peopleOf(services), choicesOf(services)));

export const usePostStore = inSession(postStoreOf);
