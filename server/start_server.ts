// The local server: speaks the service's REST calls and live link, with a world of its own in memory.
//
//   npx tsx server/main.ts                                 serves the built app, on port 5180 or PORT
//   await startServer({ port: 0, pace: 0, life: false })   in a test: `test_member.ts` plays a member,
//                                                          `faults.ts` makes the server misbehave
//
// Two accounts can sign in, `demo` and `demo2`, both with the password `demo1234`.

import Fastify, { type FastifyInstance } from 'fastify';
import { accountCalls, signInCalls } from './api/account_calls';
import { agentCalls } from './api/agent_calls';
import { channelCalls } from './api/channel_calls';
import type { ServerContext } from './api/context';
import { decisionCalls } from './api/decision_calls';
import { deviceCalls } from './api/device_calls';
import { friendCalls } from './api/friend_calls';
import { laneCalls } from './api/lane_calls';
import { fileCalls, mediaCalls } from './api/media_calls';
import { memberCalls } from './api/member_calls';
import { messageCalls } from './api/message_calls';
import { missionCalls } from './api/mission_calls';
import { modelCalls } from './api/model_calls';
import { orgCalls } from './api/org_calls';
import { peopleCalls } from './api/people_calls';
import { preferenceCalls } from './api/preference_calls';
import { presenceCalls } from './api/presence_calls';
import { projectCalls } from './api/project_calls';
import { projectMemberCalls } from './api/project_member_calls';
import { scopeCalls } from './api/scope_calls';
import { searchCalls } from './api/search_calls';
import { skillCalls } from './api/skill_calls';
import { taskCalls } from './api/task_calls';
import { ApiError } from './core/api_error';
import { Random } from './core/random';
import { Faults } from './faults';
import { AgentDesk } from './live/agent_desk';
import { CoordinatorLife } from './live/coordinator_life';
import { HostLife } from './live/host_life';
import { PeopleLife } from './live/people_life';
import { ProjectLife } from './live/project_life';
import { Watches } from './live/session_commands';
import { socketCalls } from './live/socket_calls';
import { Sockets } from './live/sockets';
import { seedWorld } from './seed/seed_world';
import { TalkDeck } from './seed/talk';
import { serveApp } from './serve_app';
import { SignIn } from './world/sign_in';
import { World } from './world/world';

export interface ServerOptions {
  /** 0 picks a free one. */
  readonly port: number;
  /**
   * The default is the loopback address, which only this computer can reach.
   */
  readonly host?: string;
  /** The built app; served with a fallback to its index.html. */
  readonly staticDir?: string;
  /** Stretches the natural times of agents and people; 0 makes them answer at once. Default 1. */
  readonly pace?: number;
  /** People write and projects move by themselves. Default true. */
  readonly life?: boolean;
  /** For `Faults`: a weak line. */
  readonly late?: number;
}

/**
 * Gives out the live objects themselves, not copies: a change to `world` takes effect at once for
 * the calls that follow.
 */
export interface RunningServer {
  readonly url: string;
  readonly port: number;
  readonly world: World;
  readonly signIn: SignIn;
  readonly faults: Faults;
  /** To show agents at work. */
  readonly watches: Watches;
  close(): Promise<void>;
}

/**
 * Builds from the inside out: faults, the sockets that send through them, the world that pushes to
 * the sockets, and then the routes. Listening comes last, so no call can meet a world that is only
 * half seeded.
 */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { port, host = '127.0.0.1', staticDir, pace = 1, life = true, late } = options;
  const faults = new Faults(late);
  // Frames pass through `faults`, which lets a test disturb the live link without the world or the
  // sockets knowing.
  const sockets = new Sockets((...frame) => faults.sendFrame(...frame));
  // `push` is handed over without its object, so it must keep working when called as a plain
  // function.
  const world = new World(sockets.push);
  seedWorld(world);
  const signIn = new SignIn(world);
  const watches = new Watches(sockets);
  const desk = new AgentDesk(world, watches, new Random('agents'), pace);
  const lives = life ? beginLife(world, watches) : [];

  // Closing ends idle kept-alive connections instead of waiting for them. The limit is 16,777,216
  // bytes; a larger body is refused with 413, which `answerErrors` turns into `REQUEST_INVALID`.
  const app = Fastify({ forceCloseConnections: true, bodyLimit: 16 * 1024 * 1024 });
  // These hooks stand on the root before the scopes are registered, so REST, files and socket
  // routes inherit them.
  app.addHook('onRequest', (request, reply) => faults.onCall(request, reply));
  // Runs after the answer has been serialized, so one that is held here still tells the state from
  // before the wait.
  app.addHook('onSend', (request, reply) => faults.onAnswer(request, reply));
  answerErrors(app, staticDir);
  const context: ServerContext = { world, signIn, sockets };
  await app.register(async (api) => restCalls(api, context));
  // A scope beside the REST calls: neither the `{ ok, data }` wrapping nor the check for a bearer
  // token reaches it.
  await app.register(async (files) => fileCalls(files, context));
  await app.register((live) => socketCalls(live, { ...context, faults, watches, desk }));
  if (staticDir) await serveApp(app, staticDir);

  // Port 0 becomes a real number only now, which is why the returned port is read from this
  // address.
  const url = await app.listen({ port, host });
  return {
    url,
    port: Number(new URL(url).port),
    world,
    signIn,
    faults,
    watches,
    close: async () => {
      // What acts by itself stops first, so that nothing writes into the world while the
      // connections go down. Sockets are dropped before `app.close`, as a Node server waits for
      // connections that are still open.
      for (const one of [desk, ...lives]) one.close();
      faults.dropSockets();
      await app.close();
    },
  };
}

/**
 * The result serves only to be closed, so whatever is added here needs a `close` that stops its
 * timers.
 */
function beginLife(world: World, watches: Watches): readonly { close(): void }[] {
  const random = new Random('life');
  const deck = new TalkDeck(random, ['work', 'engineering', 'mixed', 'life']);
  return [
    new PeopleLife(world, random, deck),
    new ProjectLife(world, random, watches),
    new CoordinatorLife(world),
    new HostLife(world, 'dev_laptop'),
  ];
}

async function restCalls(api: FastifyInstance, context: ServerContext): Promise<void> {
  // Successful data `{ id }` leaves as `{ ok: true, data: { id } }`; from status 400 on the body
  // passes unchanged, as an `ApiError` already brings its own. Fastify skips this hook for
  // strings, buffers, streams and null, which therefore go out unwrapped.
  api.addHook('preSerialization', async (_request, reply, data) =>
    reply.statusCode < 400 ? { ok: true, data } : data,
  );
  // A call that may say something may also say nothing.
  api.addHook('preHandler', async (request) => {
    request.body ??= {};
  });
  // Stands outside the scope below, since nobody has a token yet when signing in.
  signInCalls(api, context);
  await api.register(async (signedIn) => {
    // Runs before the body is read, so a call without a good token is refused without parsing what
    // it sent.
    signedIn.addHook('onRequest', async (request) => {
      // `Bearer abc` gives `abc`. A missing header, another scheme or a lower-case `bearer` gives
      // undefined and counts as not signed in, unlike a token that is well formed but unknown.
      const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? '')?.[1];
      if (!token) throw new ApiError(401, 'AUTH_REQUIRED', '请先登录');
      const memberId = context.signIn.memberOf(token);
      if (!memberId) throw new ApiError(401, 'AUTH_TOKEN_INVALID', '登录已失效，请重新登录');
      request.member = context.world.user(memberId);
      request.token = token;
    });
    for (const addCalls of [
      accountCalls,
      channelCalls,
      memberCalls,
      messageCalls,
      decisionCalls,
      searchCalls,
      peopleCalls,
      friendCalls,
      orgCalls,
      presenceCalls,
      preferenceCalls,
      deviceCalls,
      scopeCalls,
      agentCalls,
      modelCalls,
      skillCalls,
      projectCalls,
      projectMemberCalls,
      laneCalls,
      taskCalls,
      missionCalls,
    ]) {
      addCalls(signedIn, context);
    }
    // Awaited on its own. What the functions in the list return is dropped, so one that has to be
    // waited for belongs here and not there.
    await mediaCalls(signedIn, context);
  });
}

function answerErrors(app: FastifyInstance, staticDir: string | undefined): void {
  // Fastify's own errors carry a status, such as 400 for broken JSON, and their message goes to
  // the caller. Anything without one counts as 500: it is logged, and the caller gets only a
  // general text.
  app.setErrorHandler(async (error: Error & { statusCode?: number }, _request, reply) => {
    if (error instanceof ApiError) return reply.code(error.status).send(error.body);
    const status = error.statusCode ?? 500;
    if (status >= 500) console.error(error);
    const refusal =
      status >= 500
        ? new ApiError(status, 'SERVER_ERROR', '服务器开小差了')
        : new ApiError(status, 'REQUEST_INVALID', error.message);
    return reply.code(status).send(refusal.body);
  });
  app.setNotFoundHandler(async (request, reply) => {
    // `/chats/1` and `/apiary` count as pages and `/api/chats` does not. A missing asset must
    // answer 404, or the browser would get HTML where it expects a script.
    const isPage =
      request.method === 'GET' && !/^\/(api|ws|uploads|assets)(\/|$)/.test(request.url);
    // `sendFile` comes from the static plugin, which is registered only with a `staticDir`, so
    // that check has to come first.
    if (staticDir && isPage) return reply.sendFile('index.html');
    return reply.code(404).send(new ApiError(404, 'NOT_FOUND', '没有这个接口').body);
  });
}
