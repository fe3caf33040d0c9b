import { Emitter } from '../../../core/notifier';
import { type Provider, provider } from '../../../core/providers';

/** For the tab, which counts the devices: the member may have left their list before one was gone. */
export const deviceDeletions: Provider<Emitter> = provider('deviceDeletions', () => new Emitter());
