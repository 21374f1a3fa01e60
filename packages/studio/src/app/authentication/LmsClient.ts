import { Origins } from '@quavella/qapirequest/Origins'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/** Takes in who comes from a learning platform. */
export class LmsClient extends ServiceApi {
  /** Signs the student in, and answers which page of the website to open. Both texts come from a link. */
  async ltiLaunch(loginType: string, token: string): Promise<string | null> {
    // Encoding leaves them, and the path would lead elsewhere.
    if (loginType === '.' || loginType === '..') throw new RangeError('Not a learning platform')
    const { headers } = await this.client.request(
      `${Origins.web}/lms/${encodeURIComponent(loginType)}/lti/`,
      {
        method: 'POST',
        headers: { 'content-type': 'application/x-www-form-urlencoded' },
        sendData: token,
      },
    )
    return headers.get('location')
  }
}
