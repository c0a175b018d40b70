import { parseAppLink } from '@/app/links/AppLink';
import { navigator } from '@/app/navigation/Navigator';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { openAppLink } from './openAppLink';

/** The user's own pages. Opening one has no side effects and isn't visible to other users. */
const ownPages = /^\/(me_|convo_message_|convo_calling$)/;

/** Links with these hosts open pages whose owners can see who visited. */
const visitRecordingHosts = ['user', 'convo'];

/**
 * Opens a link from another app or a website. Anyone can create such a link, so it can open neither other
 * websites nor the form for a new place. Asks for confirmation if the page's owner would see the visit.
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
