/*
 * Assigns the report pages to their paths and imports them on demand; three paths take their page
 * from the same module.
 */
import { page } from '@/app/navigation/page';

const load = () => import('./ReportPage');

export const reportRoutes = [
  page('/community_post_report', async () => ({ default: (await load()).PostReportPage })),
  page('/community_comment_report', async () => ({ default: (await load()).CommentReportPage })),
  page('/user_user_report', async () => ({ default: (await load()).UserReportPage })),
  page('/nearby_club_feedback', () => import('./PlaceReportPage')),
];
