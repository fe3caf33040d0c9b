import '../widgets/theme.css';
import './page.css';
import { startApp } from './start_app';

const place = document.getElementById('app');
if (place) await startApp(place);
