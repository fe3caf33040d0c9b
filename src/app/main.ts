import '../widgets/theme.css';
import './page.css';
import { startApp } from './start_app';

const place = document.getElementById('app');
// Not awaited: views that are loaded on the way import this module, and would wait for it to end.
if (place) startApp(place).catch(reportError);
