/*
 * Starts two servers: the studio over HTTPS, and plain HTTP pages where phones begin. The order is
 * fixed, as the certificate needs the names and a prepared folder, and the trust pages need the
 * port that the studio really got. The first name found serves in the addresses answered.
 */
import { createTrustPages } from '../phones/createTrustPages.ts'
import { findOwnNames } from '../phones/findOwnNames.ts'
import { keepCertificate } from '../phones/keepCertificate.ts'
import type { Settings } from '../settings/Settings.ts'
import { orExplain } from '../settings/SetupError.ts'
import { prepareDataFolder } from '../storage/prepareDataFolder.ts'
import { notePublicOrigin } from '../storage/publicOrigin.ts'
import { listen, startService } from './startService.ts'

/** Runs the service for all devices in the network. Answers where it is, and where phones begin. */
export const startForPhones = ({ port, dataFolder, appFolder }: Settings) =>
  orExplain(async () => {
    const hosts = await findOwnNames()
    prepareDataFolder(dataFolder)
    const { certificate, authority } = await keepCertificate(dataFolder, hosts)
    const studioPort = await startService({ port, hosts, certificate, dataFolder, appFolder })
    const origin = `https://${hosts[0]}:${studioPort}`
    notePublicOrigin(dataFolder, origin)
    const trustPages = createTrustPages({ hosts, port: studioPort, appFolder, authority })
    // 4400 gives 4401, but 0 stays 0, so the system picks a free port here too.
    const trustPort = await listen(trustPages, { port: port && port + 1, hosts })
    return {
      studio: `${origin}/app/`,
      beginning: `http://${hosts[0]}:${trustPort}/`,
    }
  })
