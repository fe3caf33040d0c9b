import type { Sockets } from '../live/sockets';
import type { SignIn } from '../world/sign_in';
import type { User } from '../world/user';
import type { World } from '../world/world';

/** What the modules of calls work with. */
export interface ServerContext {
  readonly world: World;
  readonly signIn: SignIn;
  readonly sockets: Sockets;
}

declare module 'fastify' {
  interface FastifyRequest {
    /** The signed-in member; set for every call but those of `signInCalls`. */
    member: User;
    token: string;
  }
}
