/** Readers for what clients send; what is missing or of another type reads as absent. */
export type Query = Readonly<Record<string, string | undefined>>;
export type Body = Readonly<Record<string, unknown>>;

/** The types of one call, for Fastify's generics: `app.get<Call<'channelId'>>(…)`. */
export interface Call<Param extends string = never> {
  Params: Record<Param, string>;
  Querystring: Query;
  Body: Body;
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export const intOf = (value: unknown): number | undefined => {
  const number = typeof value === 'string' && value !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? Math.trunc(number) : undefined;
};

export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];

export const mapOf = (value: unknown): Body =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Body) : {};

/** Ids of a query, joined by commas. */
export const idsOf = (value: string | undefined): string[] =>
  value?.split(',').filter(Boolean) ?? [];
