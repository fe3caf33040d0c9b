import './older_browsers';
import '../widgets/theme.css';
import './page.css';
import { startApp } from './start_app';

const place = document.getElementById('app');
// What fails here is told by the script in index.html. That also begins anew where the styles were lost.
// Not awaited: views that are loaded on the way import this module, and would wait for it to end.
if (place && !place.dataset.lacks) startApp(place).catch(reportError);
