import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  plugins: [react({ compiler: true })],
  build: { target: 'chrome111', outDir: 'dist' },
});
