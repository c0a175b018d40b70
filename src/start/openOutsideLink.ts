import { parseAppLink } from '@/app/links/AppLink';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { openAppLink } from './openAppLink';

/** Pages about the signed-in user. Opening them has no side effects, and nobody else learns about it. */
const ownPages = /^\/(me_|convo_message_|convo_calling$)/;

/** Links with these hosts open pages whose owner learns who has visited them. */
const visitRecordingHosts = ['user', 'convo'];

/**
 * Opens a link from another app or a website. Any website can contain such a link, so it can't open the form
 * of a new place or another website. If the page's owner would learn about the visit, the user has to agree
 * first.
 */
export async function openOutsideLink(text: string, isVip: boolean): Promise<void> {
  const link = parseAppLink(text);
  if (!link) {
    if (ownPages.test(text) && navigator.pages.has(text)) await openNamedRoute(text as '/me_setting_index');
  } else if (link.scheme === 'quonapp' && link.host + link.path !== 'club/create') {
    const revealsVisit = visitRecordingHosts.includes(link.host) && link.query.size > 0;
    if (!revealsVisit || (await confirmVisit())) await openAppLink(link, isVip);
  }
}

const confirmVisit = () => showConfirmDialog({ title: t('openLink'), content: t('openLinkHint') });
