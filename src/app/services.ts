import { createContext, useContext } from 'react';

/** The permanent services, made once in the order that start-up fixes. Controllers get them in their constructor. */
// biome-ignore lint/suspicious/noEmptyInterface: start-up fills it
export interface Services {}

const ServicesContext = createContext<Services | undefined>(undefined);

export const ServicesProvider = ServicesContext.Provider;

export function useServices(): Services {
  const services = useContext(ServicesContext);
  if (!services) throw new Error('The services are not there yet');
  return services;
}
