/*
 * Gives the agent memory repository a request function that looks up the connection manager at
 * each call and names `memory.result` as reply.
 */
import { type Provider, provider } from '../../core/providers';
import * as DataProviders from '../data_providers';
import { AgentMemoryRepository } from './agent_memory_repository';

export const agentMemoryRepository: Provider<AgentMemoryRepository> = provider(
  'agentMemoryRepository',
  (ref) =>
    new AgentMemoryRepository((frame, timeout) =>
      ref.get(DataProviders.wsConnectionManager).request(frame, 'memory.result', timeout),
    ),
);
